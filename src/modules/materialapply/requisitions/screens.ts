import { screen } from '@/core/screens'
import { listState } from '@/kit/list/listState'

const list = () => import('./lygl')
export const screens = {
  lysqTwoForm: screen(() => import('./lysqTwoForm.vue')),
  lysqTwoDelayForm: screen(() => import('./lysqTwoDelayForm.vue')),
  lygl: listState(list, 'lyglCtrl'),
  lyWorkGl: listState(list, 'lyglCtrl', { only: 'work' }),
  lyUrgentGl: listState(list, 'lyglCtrl', { only: 'urgent' }),
  lysq: screen(() => import('./lysq.vue')),
  lyWorkSq: screen(() => import('./lyWorkSq.vue')),
  lyUrgentSq: screen(() => import('./lyUrgentSq.vue')),
  lyDetail: screen(() => import('./lyDetail.vue')),
  LyshSign: screen(() => import('@/kit/signature/SignScreen.vue')),
  lyCkDetail: listState(() => import('./lyCkDetail'), 'lyCkDetailCtrl'),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}
