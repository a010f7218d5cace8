import { screen } from '@/core/screens'

const report = () => import('./report.vue')
const correction = () => import('./correction.vue')

export const screens = {
  defectReport: screen(report, {
    what: 'defect',
    server: 'edition',
    history: 'defectHistoryList',
    flightFile: 'filepath',
  }),
  dangerReport: screen(report, {
    what: 'hazard',
    server: 'edition',
    history: 'hazardHistoryList',
    flightFile: 'filepath',
  }),
  provinceDefectReport: screen(report, {
    what: 'defect',
    server: 'cloud',
    history: 'provinceDefectHistoryList',
    flightFile: 'smallfile',
    encodes: true,
  }),
  provinceDangerReport: screen(report, {
    what: 'hazard',
    server: 'cloud',
    history: 'provinceHazardHistoryList',
    flightFile: 'filepath',
  }),

  defectXg: screen(correction, { what: 'defect', server: 'edition' }),
  hazardXg: screen(correction, { what: 'hazard', server: 'main' }),
  provinceDefectXg: screen(correction, { what: 'defect', server: 'cloud', uploads: 'edition' }),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}
