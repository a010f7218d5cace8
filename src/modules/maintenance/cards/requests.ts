import { http, type Params } from '@/core/http'
import type { PaperStep } from '@/kit/paper/paperSteps'
import type { BriefingSigns, TowerSign } from '../assumed'
import type { Time } from '../sheet'

export const askCards = <T>(url: string, params: Params) => http<T>({ method: 'post', url, params, timeout: 5000 })

/** The steps of a card, which may be done in any order: it waits for the first that is not done. */
export function cardSteps(steps: (Pick<PaperStep, 'name' | 'who' | 'mine'> & { done: unknown })[]) {
  const next = steps.find(step => !step.done)
  return steps.map((step): PaperStep => {
    const { name, who, mine, done } = step
    if (step === next) return { name, who, mine, state: 'now' }
    return { name, who, mine: false, state: done ? 'done' : 'later' }
  })
}

// ---- work control cards

export interface ControlCard {
  id: string
  rwdId: string
  jobCode?: string
  /** The work leader of its sheet, who reviews it. */
  ticketManagerId?: string
  groupLederId?: string
  editorSignPath?: string
  reviewerSignPath?: string
}
export interface Division {
  workContent: string
  workUser: string
}
export interface KeyOperation {
  /** Its number. */
  sort?: string
  jobContent: string
  operationProcedureStandard: string
}
export interface Acceptance {
  /** Its number. */
  jobNo?: string
  acceptanceRange: string
  acceptanceStaff: string
  acceptanceRecord: string
}
export interface ControlCardData {
  personDivisionList?: Division[]
  keyOperationList?: KeyOperation[]
  jobcordAcceptanceList?: Acceptance[]
  workJobControlCard?: ControlCard
  planWorkTicket?: { ticketCode?: string; lineName?: string }
}
export const getZykzkData = (params: Params) => askCards<ControlCardData>('/jxWorkTask/getZykzkData', params)

// ---- line identification cards

export interface LineCard {
  runRodNum?: string
  date?: Time
  identifyItem?: string
  /** "01": the line was identified. */
  idFlag?: string
  /** The ids of the kinds of identification, joined by commas. */
  workLineType?: string
  uploadPath?: string
  sdPicPath?: string
  jxPicPath?: string
  jobChargeSignpath?: string
}
export interface LineKind {
  id: string
  name: string
}
export interface LineCardData {
  workLineIdCard?: LineCard
  wlist?: TowerSign[]
  workLineTypeList?: LineKind[]
}

// ---- safety briefings

export interface CardNumber {
  id: string
  jobCode: string
  ticketCode?: string
  isCheck?: boolean
}
export interface CheckData {
  workTaskList?: { equipName?: string }
  checkList?: { id: string; content?: string }[]
  jCodeList?: CardNumber[]
}
export interface CheckAnswer {
  textId: string
  /** "01" yes, "02" no. */
  oflag: string
  remarks: string
}
export type BriefingTick = `${'gzp' | 'rwd'}Flag${1 | 2 | 3}`
export interface Briefing {
  id: string
  rwdId: string
  workSafeDeliveryRecord?: BriefingSigns &
    Partial<Record<'lineName' | 'kzkId' | 'safeFlag' | 'teFlag' | BriefingTick, string>>
  jCodeList?: CardNumber[]
  workPersonDivisionArr?: Division[]
  safeData?: { workJobOperationRecordList?: CheckAnswer[] }
}
