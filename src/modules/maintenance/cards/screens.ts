import { screen } from '@/core/screens'
import { listState } from '@/kit/list/listState'

export const screens = {
  zykzk: listState(() => import('./zykzk'), 'ZykzkCtrl'),
  zykzkEnd: listState(() => import('./zykzk'), 'ZykzkCtrl', { ended: true }),
  zykzkDetails: screen(() => import('./zykzkDetails.vue')),
  zykzkCheck: screen(() => import('./zykzkDetails.vue'), { readonly: true }),
  xlsbkAdd: screen(() => import('./xlsbkAdd.vue')),
  xlsbkDetail: screen(() => import('./xlsbkAdd.vue')),
  aqjdRecordAdd: screen(() => import('./aqjdRecordAdd.vue')),
  aqjdRecordDetail: screen(() => import('./aqjdRecordAdd.vue')),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}
