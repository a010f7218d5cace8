import { type Menu, part, type Person, type World } from './world'

type Entry = [name: string, url: string]
/** The menus by group; each entry names the screen it opens. The first group with entries stands on top of the home. */
export const menuGroups: { name: string; entries: Entry[] }[] = [{ name: '巡视', entries: [] }]

/** Puts a feature's entries into a group, making the group when it is new. */
export function addMenus(group: string, ...entries: Entry[]) {
  const there = menuGroups.find(one => one.name === group)
  if (there) there.entries.push(...entries)
  else menuGroups.push({ name: group, entries })
}

/** Managers have a home of their own, and a menu that leads to it. */
const homes: Record<string, Entry> = {
  liuyang: ['全市看板', 'indexForDishi'],
  gaolin: ['全省看板', 'indexForShengji'],
}
export const homeOf = (person?: Person) => homes[person?.loginName ?? '']?.[1]

/** The ids of the menus that a person has put on the home. */
export const commonMenus = part(() => new Map<string, string[]>())

export function menusOf(world: World, user: Person) {
  const home = homes[user.loginName]
  const pilot = user.roles.some(role => role.enname === 'UAV_USER_FLAG')
  const own = menuGroups.filter(({ name }) => pilot || name !== '无人机')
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
