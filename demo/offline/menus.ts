import { addMenus } from '../menus'

// what is downloaded and sent needs the network, so the online home leads there too
addMenus(
  '离线',
  900,
  ['离线作业', 'offlineIndex'],
  ['离线数据', 'offLine'],
  ['杆塔下载', 'offLineData'],
  ['人巡计划下载', 'xunshiPlan_offline'],
)
addMenus('技术监督', 1085, ['监督计划下载', 'jsjdPlan_offline'])
addMenus('验收测量', 1190, ['间隔棒下载', 'offJgbData'], ['设计弧垂下载', 'offSagData'])
