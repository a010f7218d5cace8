import { screen } from '@/core/screens'
import { listState } from '@/kit/list/listState'
import { statesOf } from '@/kit/screen/pageState'

const list = () => import('./lygl')
const form = statesOf(() => import('./ApplyPage.vue'))
export const screens = {
  lysqTwoForm: screen(() => import('./lysqTwoForm.vue')),
  lysqTwoDelayForm: form(() => import('./lysqTwoDelayForm'), 'lysqTwoDelayFormCtrl'),
  lygl: listState(list, 'lyglCtrl'),
  lyWorkGl: listState(list, 'lyglCtrl', { only: 'work' }),
  lyUrgentGl: listState(list, 'lyglCtrl', { only: 'urgent' }),
  lysq: form(() => import('./lysq'), 'lysqCtrl'),
  lyWorkSq: form(() => import('./lyWorkSq'), 'lyWorkSqCtrl'),
  lyUrgentSq: form(() => import('./lyUrgentSq'), 'lyUrgentSqCtrl'),
  lyDetail: screen(() => import('./lyDetail.vue')),
  LyshSign: screen(() => import('@/kit/signature/SignScreen.vue')),
  lyCkDetail: listState(() => import('./lyCkDetail'), 'lyCkDetailCtrl'),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}
