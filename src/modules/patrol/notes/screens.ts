import { screen } from '@/core/screens'
import { listState } from '@/kit/list/listState'

const report = () => import('./noteReport.vue')
export const screens = {
  olvuScribblings: listState(() => import('./olvuScribblings'), 'olvuScribblingsCtrl'),
  olvuScribblingsForm: screen(() => import('./olvuScribblingsForm.vue')),
  olvuScribblingsQXReport: screen(report, { kind: 'defect' }),
  olvuScribblingsYHReport: screen(report, { kind: 'hazard' }),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}
