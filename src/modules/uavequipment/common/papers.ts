import { spokenTime } from '@/kit/dates/format'
import type { Accident } from './accident'
import type { StoredPaper } from './assumed'
import type { ModelRow } from './groups'

/** The stages of an application for repair, and of one to scrap or write off: the tabs of their lists. */
export const repairStages = [
  { code: '1', label: '待提交', due: true, statuses: ['0', '3'] },
  { code: '2', label: '处理中', statuses: ['1', '2', '4'] },
  { code: '3', label: '待接收', due: true, statuses: ['5', '6'] },
  { code: '4', label: '已结束', statuses: ['7'] },
]
export const scrapStages = [
  { code: '1', label: '待提交', due: true, statuses: ['0', '3'] },
  { code: '2', label: '审批中', statuses: ['1', '2', '4', '6'] },
  { code: '3', label: '已通过', statuses: ['5'] },
]
/** How far an application has come, as a row shows it. */
export function stageOf(stages: typeof repairStages, { status }: { status?: string | number }) {
  if (String(status) === '3') return { right: '已退回', tone: 'bad' } as const
  const stage = stages.find(({ statuses }) => statuses.includes(String(status)))
  return { right: stage?.label, tone: ({ 2: 'warn', 3: 'good' } as const)[stage?.code ?? ''] }
}

/** What a requisition is called by its kind. */
export const kindNames = { device: '设备领用', consumable: '耗材领用' }

/** The small line of a row: when, and under which number. */
export const numbered = (number?: string, time?: string) => [spokenTime(time), number].filter(Boolean).join(' · ')

/** What the approvers have found out about a case. */
export interface CaseAnalysis {
  caseNo?: string
  analysisCost?: string
  sourceCost?: string
  caseFile?: StoredPaper[]
}

/** An application for repair or maintenance, as `getRepairDetail` answers it. */
export interface RepairApplication {
  id?: string
  repairNo?: string
  status?: string
  /** "1" repair, "2" maintenance. */
  repairType?: string
  deptName?: string
  applicantName?: string
  /** The values of the chosen faults, joined by commas. */
  hwFault?: string
  swFault?: string
  reason?: string
  caseNumber?: string
  faultDate?: string | number
  modelList?: ModelRow[]
  picList?: StoredPaper[]
  fileList?: StoredPaper[]
  caseAnalysis?: CaseAnalysis
  accidentAnalysis?: Accident
}

/** An application to scrap devices or to write them off, as `getScrapDetail` answers it. */
export interface ScrapApplication {
  id?: string
  scrapNo?: string
  status?: string
  /** "1" scrap, "2" loss. */
  scrapType?: string
  deptName?: string
  applicantName?: string
  reason?: string
  personLiable?: string
  scrapDate?: string | number
  /** The name of the place where it happened; some records carry it under the second name. */
  positionName?: string
  accidentPosition?: string
  modelList?: ModelRow[]
  fileList?: StoredPaper[]
  /** The applicant's signature, and what stands before its path. */
  signUrl?: string
  currentUrl?: string
  accident?: Accident
  caseAnalysis?: CaseAnalysis
}
