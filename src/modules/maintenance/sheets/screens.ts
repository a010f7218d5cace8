import { screen } from '@/core/screens'
import { listState } from '@/kit/list/listState'

export const screens = {
  jxgzrwd: listState(() => import('./jxgzrwd'), 'JxGzrwdCtrl'),
  jxgzrwdAdd: screen(() => import('./jxgzrwdAdd.vue')),
  jxgkRecords: screen(() => import('./jxgkRecords.vue')),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}
