import { type Menu, part, type Person, type World } from './world'

type Entry = [name: string, url: string]
const added: { group: string; place: number; entries: Entry[] }[] = []

/**
 * Puts a feature's entries into a group; each names the screen it opens. They stand in the order of their places, and
 * a group where its first entries do: each has a hundred places of its own. The first group is on top of the home.
 */
export function addMenus(group: string, place: number, ...entries: Entry[]) {
  added.push({ group, place, entries })
  added.sort((a, b) => a.place - b.place)
}
const menuGroups = (om?: boolean) =>
  [...new Set(added.map(one => one.group))].map(name => ({
    name,
    entries: added
      .flatMap(one => (one.group === name ? one.entries : []))
      .filter(([, url]) => om || !onlyOm.includes(url)),
  }))

/** Groups that take one of these roles. */
const onlyFor: Record<string, string[]> = {
  无人机: ['UAV_USER_FLAG'],
  检修: ['jxy', 'yjzjsy'],
  验收测量: ['xsy', 'yjzzr', 'yjzjsy'],
  全市统计: ['yjzjsy', 'yjzmanager'],
  全省统计: ['zrsh'],
  省级问题登记: ['zrsh'],
  省级机巡: ['zrsh'],
  检修票卡: ['jxy', 'yjzjsy', 'yjzmanager'],
  线路验收: ['xsy', 'yjzzr', 'yjzjsy'],
  无人机作业: ['wrjfs', 'yjzjsy', 'yjzmanager'],
  蹲守看护: ['xsy', 'yjzzr', 'yjzjsy', 'yjzmanager'],
  物资仓储: ['ckadmin', 'wzbmzg'],
  物资申请: ['xsy', 'jxy', 'yjzzr', 'ckadmin'],
  作业安全: ['gcgl', 'xcgl', 'xcsb'],
  物资审批: ['wzbmzg', 'yjzmanager', 'ckadmin'],
  员工管理: ['yjzzr', 'yjzjsy', 'yjzmanager'],
  线路监控: ['xsy', 'yjzzr', 'yjzjsy', 'yjzmanager'],
  装备仓储: ['ckadmin'],
  装备申请: ['wrjfs'],
  装备审批: ['wzbmzg', 'yjzmanager'],
}

/** Screens whose counts are those of another workflow on any deployment but that of the O&M edition. */
const onlyOm = ['recordDaiBanSJ']

/** Managers have a home of their own, and a menu that leads to it. */
const homes: Record<string, Entry> = {
  liuyang: ['全市看板', 'indexForDishi'],
  gaolin: ['全省看板', 'indexForShengji'],
}
export const homeOf = (person?: Person) => homes[person?.loginName ?? '']?.[1]

/** The ids of the menus that a person has put on the home. */
export const commonMenus = part(() => new Map<string, string[]>())

export function menusOf(world: World, user: Person, om?: boolean) {
  const home = homes[user.loginName]
  const own = menuGroups(om).filter(
    ({ name }) => !onlyFor[name] || user.roles.some(role => onlyFor[name].includes(role.enname)),
  )
  const menuList = [...own, ...(home ? [{ name: '看板', entries: [home] }] : [])].map((group, at) => ({
    id: `m-${at}`,
    name: group.name,
    menuListForAPP: group.entries.map(([name, url]): Menu => ({
      id: `m-${at}-${url}`,
      name,
      url,
      photo: `/menu/${url}.svg?${encodeURIComponent(name)}`,
    })),
  }))
  const all = menuList.flatMap(group => group.menuListForAPP)
  const usual = menuList.slice(1).flatMap(group => group.menuListForAPP.slice(0, 2))
  const chosen = commonMenus(world).get(user.id) ?? usual.slice(0, 7).map(menu => menu.id)
  return { menuList, menuListForCommon: chosen.flatMap(id => all.find(menu => menu.id === id) ?? []) }
}
