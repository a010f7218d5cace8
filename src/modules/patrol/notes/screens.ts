import { screen, type ScreenTable } from '@/core/screens'

const report = () => import('./noteReport.vue')
export const screens: ScreenTable = {
  olvuScribblings: screen(() => import('./olvuScribblings.vue')),
  olvuScribblingsForm: screen(() => import('./olvuScribblingsForm.vue')),
  olvuScribblingsQXReport: screen(report, { kind: 'defect' }),
  olvuScribblingsYHReport: screen(report, { kind: 'hazard' }),
}
