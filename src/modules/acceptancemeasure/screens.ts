import { statesOfEach } from '@/domain/measure/measurementKinds'
import { measureState } from '@/domain/measure/measureState'
import { listState } from '@/kit/list/listState'

export const screens = {
  ...statesOfEach('list', code => listState(() => import('./measureList'), 'measureListCtrl', { code })),
  ...statesOfEach('add', code => measureState(() => import('./measureForm'), 'measureFormCtrl', { code })),
  ...statesOfEach('edit', code => measureState(() => import('./measureForm'), 'measureFormCtrl', { code })),
  basicInspectDetail: measureState(() => import('@/domain/measure/kinds/foundation'), 'basicInspectDetailCtrl'),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}
