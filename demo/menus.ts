import { type Menu, part, type Person, type World } from './world'

type Entry = [name: string, url: string]
const added: { group: string; place: number; entries: Entry[] }[] = []

/**
 * Puts a feature's entries into a group, in the order of their places; each names the screen it opens. An entry may
 * stand in several groups. Who has a group is said by `work`.
 */
export function addMenus(group: string, place: number, ...entries: Entry[]) {
  added.push({ group, place, entries })
  added.sort((a, b) => a.place - b.place)
}
export const groups = () => [...new Set(added.map(one => one.group))]

/**
 * The groups of each kind of work, by the role that does it; the first stands on top of the home. A person has those of
 * the first kind whose role he holds, and after them those of everybody.
 */
const work: Record<string, string[]> = {
  ysy: ['线路验收', '验收测量', '杆塔台账', '离线', '地图'],
  khy: ['蹲守看护', '线路监控', '巡视', '我的任务', '隐患缺陷', '运检业务', '物资申请', '杆塔台账'],
  xsy: ['巡视', '我的任务', '隐患缺陷', '运检业务', '杆塔台账', '检测', '离线', '地图', '技术监督', '运检旧版'],
  yjzzr: [
    '任务管理',
    '隐患缺陷审核',
    '运检审核',
    '巡视',
    '看板',
    '统计',
    '杆塔台账',
    '检测管理',
    '登记审核',
    '蹲守管理',
    '员工管理',
    '作业安全',
    '地图',
    // 王芳 leads an acceptance group too
    '线路验收',
    '验收测量',
    '旧版审核',
    '运检旧版',
  ],
  wrjfs: ['无人机', '无人机作业', '无人机审核', '隐患缺陷', '运检业务', '装备申请', '杆塔台账', '离线', '地图'],
  jxy: ['检修', '检修票卡', '作业安全', '问题登记', '隐患缺陷', '运检业务', '物资申请', '物资维护', '杆塔台账'],
  yjzjsy: [
    '运检审核',
    '检测管理',
    '台账管理',
    '验收管理',
    '全市统计',
    '检修管理',
    '线路监控',
    '物资审批',
    '装备审批',
    '作业安全',
    '资料管理',
    '旧版物资',
    '运检旧版',
  ],
  yjzmanager: [
    '看板',
    '全市统计',
    '统计',
    '运检审核',
    '检修管理',
    '无人机审核',
    '物资审批',
    '装备审批',
    '员工管理',
    '台账管理',
    '运检旧版',
  ],
  ckadmin: ['物资仓储', '装备仓储', '物资申请'],
  zrsh: ['看板', '全省统计', '省级问题登记', '省级机巡'],
}
const everybody = ['员工服务', '我的工作', '资料中心']

/** The O&M edition has its own reports and reviews of defects and hazards, which take the place of the usual ones. */
const onlyUsual = ['隐患缺陷', '隐患缺陷审核', '旧版审核']
const onlyOm = ['运检业务', '运检审核', '运检旧版']

function groupsOf(user: Person, om = false) {
  const kind = Object.keys(work).find(role => user.roles.some(({ enname }) => enname === role))
  const names = [...(kind ? work[kind] : []), ...everybody]
  return names
    .filter(name => !(om ? onlyUsual : onlyOm).includes(name))
    .map(name => ({ name, entries: added.flatMap(one => (one.group === name ? one.entries : [])) }))
}

/** Managers have a home of their own, and a menu entry that leads to it. */
const homes: Record<string, Entry> = {
  liuyang: ['全市看板', 'indexForDishi'],
  gaolin: ['全省看板', 'indexForShengji'],
}
export const homeOf = (person?: Person) => homes[person?.loginName ?? '']?.[1]

/** The ids of the menus that a person has put on the home. */
export const commonMenus = part(() => new Map<string, string[]>())

export function menusOf(world: World, user: Person, om?: boolean) {
  const home = homes[user.loginName]
  const menuList = groupsOf(user, om).map(({ name, entries }, at) => ({
    id: `m-${name}`,
    name,
    menuListForAPP: (home && !at ? [home, ...entries] : entries).map(([label, url]): Menu => ({
      id: `m-${name}-${url}`,
      name: label,
      url,
      photo: `/menu/${url}.svg?${encodeURIComponent(label)}`,
    })),
  }))
  const all = menuList.flatMap(group => group.menuListForAPP)
  // eight entries for the home: the first of each group, then the second ones. The first group stands there as a whole,
  // and the last two are left out
  const others = menuList.slice(1, -2).map(group => group.menuListForAPP)
  const usual = [0, 1, 2].flatMap(round => others.flatMap(entries => entries[round]?.id ?? [])).slice(0, 8)
  const chosen = commonMenus(world).get(user.id) ?? usual
  return { menuList, menuListForCommon: chosen.flatMap(id => all.find(menu => menu.id === id) ?? []) }
}
