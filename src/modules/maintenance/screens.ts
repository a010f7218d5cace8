import { screen } from '@/core/screens'
import { listState } from '@/kit/list/listState'
import { signState } from '@/kit/signature/signState'

const controlCards = () => import('./cards/zykzk')
const controlCard = () => import('./cards/zykzkDetails.vue')
const lineCard = () => import('./cards/xlsbkAdd.vue')
const briefing = () => import('./cards/aqjdRecordAdd.vue')
const controlRecord = () => import('./records/controlRecord.vue')
const signing = () => import('./requests/jxgl')
const logSignature = () => import('./handover/jjbPlanLogSignature.vue')

export const screens = {
  jxgzrwd: listState(() => import('./sheets/jxgzrwd'), 'jxGzrwdCtrl'),
  jxgzrwdAdd: screen(() => import('./sheets/jxgzrwdAdd.vue')),

  // what is filled in for a task sheet: its cards, and the records of the work
  jxgkRecords: screen(() => import('./sheets/jxgkRecords.vue')),
  zykzk: listState(controlCards, 'zykzkCtrl'),
  zykzkEnd: listState(controlCards, 'zykzkCtrl', { ended: true }),
  zykzkDetails: screen(controlCard),
  zykzkCheck: screen(controlCard, { readonly: true }),
  xlsbkAdd: screen(lineCard),
  xlsbkDetail: screen(lineCard),
  aqjdRecordAdd: screen(briefing),
  aqjdRecordDetail: screen(briefing),
  workJdxList: listState(() => import('./wires/workJdxList'), 'workJdxListCtrl'),
  workJdxForm: screen(() => import('./wires/workJdxForm.vue')),
  workLightningList: listState(() => import('./records/workLightningList'), 'workLightningListCtrl'),
  workLightningDetail: screen(controlRecord, { kind: 'lightning', use: 'fill' }),
  selectworkLightningDetail: screen(controlRecord, { kind: 'lightning', use: 'read' }),
  workDeviceDemolitionAdd: screen(controlRecord, { kind: 'removal', use: 'fill' }),
  workDeviceDemolitionOneXiangqing: screen(controlRecord, { kind: 'removal', use: 'sign' }),
  workDeviceInstallAdd: screen(controlRecord, { kind: 'installation', use: 'fill' }),
  workDeviceInstallOneXiangqing: screen(controlRecord, { kind: 'installation', use: 'sign' }),
  lineXRayScanningAdd: screen(controlRecord, { kind: 'xRay', use: 'fill' }),
  lineXRayScanningOneXiangqing: screen(controlRecord, { kind: 'xRay', use: 'sign' }),

  // what waits for the user's signature
  message: listState(() => import('./requests/message'), 'messageCtrl'),
  jxTicketdb: screen(() => import('./requests/jxTicketdb.vue')),
  jxgl: signState(signing, 'jxglCtrl'),
  updateSign: signState(signing, 'updateSignCtrl'),
  workSign: signState(() => import('./records/workSign'), 'workSignCtrl'),

  // one shift hands over to the next
  jjbPlanLogSearchList: listState(() => import('./handover/jjbPlanLogSearchList'), 'jjbPlanLogSearchListCtrl'),
  jjbPlanLogAdd: screen(() => import('./handover/jjbPlanLogAdd.vue')),
  jjbPlanLogSignature: screen(logSignature, { tablet: false }),
  jjbPlanLogIpdSignature: screen(logSignature, { tablet: true }),
}
type Table = typeof screens
declare module '@/core/screens' {
  interface States extends Table {}
}
