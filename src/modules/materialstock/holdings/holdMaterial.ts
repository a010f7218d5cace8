import { goto, returnTo } from '@/core/screens'
import { listScreen, type ListScreen } from '@/kit/list'
import { heldPage, type Holding, holdingLook } from './requests'

/** What the user holds: he chooses the material whose use he wants to register. */
export function holdMaterialCtrl() {
  const screen: ListScreen<Holding> = listScreen<Holding>({
    title: '持有物资',
    pages: ({ pageNo }) => heldPage(pageNo),
    row: holdingLook,
    open: item => goto('userRegister', { item: { item, onHoldLists: [...screen.rows] } }),
    back: () => returnTo('userRegister'),
  })
  return screen
}
