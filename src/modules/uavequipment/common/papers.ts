import type { Accident } from './accident'
import type { StoredPaper } from './assumed'
import type { ModelRow } from './groups'

export { dayText } from '@/core/dates'

/** What the approvers have found out about a case. */
export interface CaseAnalysis {
  caseNo?: string
  analysisCost?: string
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
