import { statesOfEach } from '@/domain/detection/standardKinds'
import { listState } from '@/kit/list/listState'
import { formState } from '../frame/formState'

export const screens = {
  ...statesOfEach('olvuDetection', 'List', code =>
    listState(() => import('./standardList'), 'standardListCtrl', { code }),
  ),
  ...statesOfEach('olvuDetection', 'Form', code =>
    formState(() => import('./standardForm'), 'standardFormCtrl', { code }),
  ),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}
