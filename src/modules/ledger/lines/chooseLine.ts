import { goto, returnTo } from '@/core/screens'
import { listScreen, serverPage } from '@/kit/list'

export interface LineChoice {
  xlid: string
  lineName: string
}
/** The first step when the user adds towers to his own: he chooses their line. */
export const chooseLineCtrl = () =>
  listScreen<LineChoice>({
    title: '选择线路',
    pages: () => serverPage(1, { method: 'get', url: '/bas/chooseLine', success: '0' }),
    row: ({ lineName }) => ({ title: lineName }),
    open: ({ xlid }) => goto('chooseTower', { item: { xlid } }),
    back: () => returnTo('myTower'),
  })
