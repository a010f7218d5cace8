import type { Menu, Person, World } from './world'

/** The menus by group; each entry names the screen it opens. Features add theirs to the group they belong to. */
export const menuGroups: { name: string; entries: [name: string, url: string, icon?: string][] }[] = []

/** Puts a feature's entries into a group, making the group when it is new. */
export function addMenus(group: string, ...entries: [name: string, url: string, icon?: string][]) {
  const there = menuGroups.find(one => one.name === group)
  if (there) there.entries.push(...entries)
  else menuGroups.push({ name: group, entries })
}

export function menusOf(_world: World, _user: Person) {
  const menuList = menuGroups.map((group, at) => ({
    id: `m-${at}`,
    name: group.name,
    menuListForAPP: group.entries.map(([name, url, icon], index): Menu => ({
      id: `m-${at}-${index}`,
      name,
      url,
      photo: `/menu/${icon ?? url}.svg?${encodeURIComponent(name[0])}`,
    })),
  }))
  return { menuList, menuListForCommon: [] as Menu[] }
}
