import { context } from '@/core/context'
import { storedList } from '@/core/locals'
import { gotoNoHtml, gotoPositon, gotoPositon_shenji, isNativePage } from '@/domain/towers/navigation'
import { gotoNamed, stack, type StateName } from '@/core/screens'
import { getMenuData, type MenuEntry } from '@/core/settings'

/** Opened as a home, a manager's board would close the home that its menu stands in. */
const boards: Record<string, StateName | undefined> = { indexForDishi: 'cityBoard', indexForShengji: 'provinceBoard' }

/** Opens the screen of a menu that the server has sent; where there is no such screen, the user is told. */
export async function openMenu({ url }: Pick<MenuEntry, 'url'>) {
  // it begins with the present month, not with that of the last feature
  Object.assign(context, { time_year: undefined, time_month: undefined })
  if (isNativePage(url)) return gotoNoHtml(url)
  // the position boards open with the user's position and the staff that is online
  if (url === 'position') return gotoPositon()
  if (url === 'position_shenji') return gotoPositon_shenji()
  gotoNamed((stack[0]?.name === 'index' && boards[url]) || url)
}

/** The address of a menu's picture; the server sends some as paths on its static file server. */
export function menuIcon({ photo }: Partial<MenuEntry>) {
  if (!photo || /^(https?|data):/.test(photo)) return photo
  // the address of that server comes with the deployment's settings
  return context.serverStaticUrl && context.serverStaticUrl + photo
}

/** At once shows the menus that the phone has kept, and the server's when they arrive. */
export function loadMenus() {
  if (!context.menuList?.length) {
    context.menuList = storedList('menuList')
    context.menuListForCommon = storedList('menuListForCommon')
    context.menuListTop = context.menuList[0]?.menuListForAPP
  }
  return getMenuData()
}
