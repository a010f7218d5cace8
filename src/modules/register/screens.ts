import { screen } from '@/core/screens'
import { listState } from '@/kit/list/listState'

const report = () => import('./report/report.vue')
const correction = () => import('./report/correction.vue')
const lists = () => import('./records/lists')
const detail = () => import('./records/detail.vue')
const review = () => import('./records/review.vue')

/** Defects follow the deployment, hazards lie on the main server; the province's screens ask the cloud for both. */
const defects = { what: 'defect', server: 'edition', detail: 'defectMyDetail' } as const
const hazards = { what: 'hazard', server: 'main', detail: 'hazardMyDetail' } as const
const cloudDefects = { what: 'defect', server: 'cloud', detail: 'provinceDefectMyDetail' } as const
const cloudHazards = { what: 'hazard', server: 'cloud', detail: 'provinceHazardMyDetail' } as const

export const screens = {
  defectReport: screen(report, { what: 'defect', server: 'edition', history: 'defectHistoryList' }),
  dangerReport: screen(report, { what: 'hazard', server: 'edition', history: 'hazardHistoryList' }),
  provinceDefectReport: screen(report, {
    what: 'defect',
    server: 'cloud',
    history: 'provinceDefectHistoryList',
    flightFile: 'smallfile',
    encodes: true,
  }),
  provinceDangerReport: screen(report, { what: 'hazard', server: 'cloud', history: 'provinceHazardHistoryList' }),
  defectXg: screen(correction, { what: 'defect', server: 'edition' }),
  hazardXg: screen(correction, { what: 'hazard', server: 'main' }),
  provinceDefectXg: screen(correction, { what: 'defect', server: 'cloud', uploads: 'edition' }),

  defectsNewList: screen(() => import('./records/defectsNewList.vue')),

  defectHistoryList: listState(lists, 'historyListCtrl', defects),
  defectMyList: listState(lists, 'defectMyListCtrl', { ...defects, edit: 'defectXg' }),
  defectMyDetail: screen(detail, defects),
  defectShList: listState(lists, 'shListCtrl', { ...defects, review: 'defectSh' }),
  defectSh: screen(review, { ...defects, list: 'defectShList', instance: 'procInsId' }),

  hazardHistoryList: listState(lists, 'historyListCtrl', hazards),
  hazardMyDetail: screen(detail, hazards),
  hazardShList: listState(lists, 'shListCtrl', { ...hazards, review: 'hazardSh' }),
  hazardSh: screen(review, { ...hazards, list: 'hazardShList', instance: 'procInsId' }),

  provinceDefectHistoryList: listState(lists, 'historyListCtrl', {
    ...cloudDefects,
    detail: 'defectMyDetail',
    provincialOnly: true,
  }),
  provinceDefectMyList: listState(lists, 'defectMyListCtrl', { ...cloudDefects, edit: 'provinceDefectXg' }),
  provinceDefectMyDetail: screen(detail, { ...cloudDefects, provincialOnly: true }),
  provinceDefectShList: listState(lists, 'shListCtrl', { ...cloudDefects, review: 'provinceDefectSh' }),
  provinceDefectSh: screen(review, { ...cloudDefects, list: 'provinceDefectShList', instance: 'procInsId' }),

  provinceHazardHistoryList: listState(lists, 'historyListCtrl', cloudHazards),
  provinceHazardMyDetail: screen(detail, cloudHazards),
  provinceHazardShList: listState(lists, 'shListCtrl', { ...cloudHazards, review: 'provinceHazardSh' }),
  provinceHazardSh: screen(review, { ...cloudHazards, list: 'provinceHazardShList', instance: 'processSteps' }),

  wkRepairDefectList: listState(() => import('./repairs/wkRepairDefectList'), 'wkRepairDefectListCtrl'),
  wkRepair: screen(() => import('./repairs/wkRepair.vue')),
  wkEvaluation: screen(() => import('./repairs/wkEvaluation.vue')),

  hazardTourList: listState(() => import('./tours/hazardTourList'), 'hazardTourListCtrl'),
  hazardTourAdd: screen(() => import('./tours/hazardTourAdd.vue')),
  hazardTourDetail: screen(() => import('./tours/hazardTourDetail.vue')),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}
