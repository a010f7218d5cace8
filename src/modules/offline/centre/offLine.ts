import { account, isProvincial } from '@/core/context'
import { alert, confirm, showToastTop } from '@/core/feedback'
import { setting } from '@/core/locals'
import { downloadPartLibrary } from '@/domain/acceptance/localLibrary'
import { downloadBaseData } from '@/domain/baseData/baseData'
import { downloadRiskLibrary } from '@/domain/baseData/riskLibrary'
import { faultOrders } from '@/domain/local/faults'
import { downloading } from '@/kit/download/download'
import { downloadDroneParameters, downloadFaults, downloadTowerGroups } from '../downloads/requests'
import { uploadSections } from '../uploads/sections'
import { section } from './section'

/** The data centre: what waits goes up from here, and what the offline screens read comes down. */
export function offLineCtrl() {
  const downloads = [
    section({ title: '同塔数据', note: () => '同塔多回线路的对应关系', button: () => '下载', work: gotoTtshData }),
    section({
      title: '基础数据',
      note: () => '字典、签到配置、拍照部位和风险库',
      button: () => '下载',
      work: gotoOtherData,
    }),
    section({
      title: '无人机参数',
      note: () => '离线飞行所需的参数',
      button: () => (haveDroneParameters() ? '重新下载' : '下载'),
      may: () => confirm('提示', haveDroneParameters() ? '确认重新下载数据吗?' : '确认下载数据吗?'),
      work: gotoUavSet,
    }),
    section({
      title: '故障巡视单',
      note: () => '故障登记和派给我的巡视单',
      button: () => '下载',
      may: noFaultWorkWaits,
      work: gotoFaultSet,
    }),
    section({
      title: '验收缺陷库',
      note: () => '新线路验收缺陷的部件、部位和类别',
      button: () => '下载',
      work: () => downloading(downloadPartLibrary),
    }),
  ]
  return { uploads: uploadSections(), downloads }
}

const gotoTtshData = () => downloading(downloadTowerGroups)
const gotoFaultSet = () => downloading(downloadFaults)

async function gotoOtherData() {
  if (!(await downloading(downloadBaseData))) return false
  // a province's phones only fly offline, and report nothing
  return isProvincial() || downloading(downloadRiskLibrary, '正在下载风险库，请耐心等待...')
}

const haveDroneParameters = () => !!setting('machineParams_uav')
async function gotoUavSet() {
  const done = await downloading(downloadDroneParameters)
  if (done) showToastTop('下载成功')
  return done
}

async function noFaultWorkWaits() {
  const waiting = await faultOrders.count({ account: account(), status: '3' })
  if (waiting) void alert('提示', `还有${waiting}条故障巡视记录未上传，请先上传后再下载!`)
  return !waiting
}
