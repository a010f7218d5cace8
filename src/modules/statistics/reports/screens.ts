import { reportState } from '@/kit/report/reportState'

export const screens = {
  inspectionArrivalAnalysis: reportState(() => import('./inspectionArrivalAnalysis'), 'inspectionArrivalAnalysisCtrl'),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}
