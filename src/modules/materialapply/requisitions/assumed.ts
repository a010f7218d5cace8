import { context } from '@/core/context'
import type { Request } from '@/core/http'
import type { Step } from '@/domain/approvals/flowStep'
import { materialLoad } from '@/domain/material/answers'
import type { MaterialLine } from '@/domain/material/lines'
import type { StoredLine } from '@/domain/material/requisitions'
import { named } from './choices'
import type { Requisition } from './requests'

// What no server is known to speak: see docs/servers/.

const post = (url: string, json: object): Request => ({ method: 'post', url, json, timeout: 60_000 })
const application = (record: Requisition, lines: readonly MaterialLine[]) => ({
  materialLyRequisition: { ...record, applicant: context.user.id },
  materialRequisitionInfoList: lines,
})

export interface TwoForm {
  materialLyRequisition?: Requisition
  infoList?: StoredLine[]
  histoicFlowList?: Step[]
  guessFlag?: string
}
/** A requisition of the workflow; without an id, a new one with its number. */
export const formTwoApp = (id?: string) =>
  materialLoad<TwoForm | undefined>({ method: 'post', url: '/MaterialTwo/formTwoApp', params: { id }, timeout: 50_000 })
export const saveApplyTwoApp = (record: Requisition, lines: readonly MaterialLine[]) =>
  post('/MaterialTwo/saveApplyTwoApp', application(record, lines))
export const saveDelayTwoApp = (delay: { id: string; backFlag?: string; planReturnTime: string; remark: string }) =>
  post('/MaterialTwo/saveDelayTwoApp', delay)

/** The `dzStatus` of the first generation's kinds of requisition. */
export const dzStatus = { plain: '01', work: '02', urgent: '03' }
export const sResult = { passed: '01', returned: '02' }
/** The colour for the state of a requisition of the first generation. */
export function toneOf({ provideStatus, sResult: decision }: Requisition) {
  if (provideStatus) return 'good'
  return decision === sResult.returned ? 'bad' : 'warn'
}
/** Saves a requisition of the first generation. An urgent one also has a `materialUrgentRequisition`. */
export const saveLySq = (record: Requisition, lines: readonly MaterialLine[], materialUrgentRequisition?: object) =>
  post('/Material/saveLySq', { ...application(record, lines), materialUrgentRequisition })
export const saveLySh = (decision: object) => post('/Material/saveLySh', { approver: context.user.id, ...decision })

export const ticketItems = () => named('/Material/findGzpList')
