import { screen } from '@/core/screens'

const report = () => import('./noteReport.vue')
export const screens = {
  olvuScribblings: screen(() => import('./olvuScribblings.vue')),
  olvuScribblingsForm: screen(() => import('./olvuScribblingsForm.vue')),
  olvuScribblingsQXReport: screen(report, { kind: 'defect' }),
  olvuScribblingsYHReport: screen(report, { kind: 'hazard' }),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}
