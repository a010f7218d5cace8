import { context } from '@/core/context'
import { storedList } from '@/core/locals'
import { gotoNoHtml, gotoPositon, gotoPositon_shenji, isNativePage } from '@/domain/towers/navigation'
import { gotoNamed } from '@/core/screens'
import { getMenuData, type MenuEntry } from '@/core/settings'

/** Opens what a menu of the server stands for; one whose screen does not exist says so. */
export async function openMenu({ url }: Pick<MenuEntry, 'url'>) {
  if (isNativePage(url)) return gotoNoHtml(url)
  // the boards open with a fix and the staff that is online
  if (url === 'position') return gotoPositon()
  if (url === 'position_shenji') return gotoPositon_shenji()
  gotoNamed(url)
}

/** The address of a menu's picture; the server sends some as paths on its static file server. */
export function menuIcon({ photo }: Partial<MenuEntry>) {
  if (!photo || /^(https?|data):/.test(photo)) return photo
  // until the deployment's settings have arrived nobody knows where that is
  return context.serverStaticUrl && context.serverStaticUrl + photo
}

/** Shows the menus of the last time at once, and the server's when they arrive. */
export function loadMenus() {
  if (!context.menuList?.length) {
    context.menuList = storedList('menuList')
    context.menuListForCommon = storedList('menuListForCommon')
    context.menuListTop = context.menuList[0]?.menuListForAPP
  }
  return getMenuData()
}
