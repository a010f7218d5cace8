import type { Params } from '@/core/http'
import { goto } from '@/core/screens'
import { type Check, type Field, gaps } from '@/kit/form'
import type { DangerRecord } from '@/domain/danger/dangerRecord'
import { defectFields, sentIn } from '@/domain/danger/reportedFields'
import type { Classification } from '@/domain/classification/riskLibrary'
import { defectGaps, defectParams } from '@/domain/report/defectForm'
import type { Tower } from '@/domain/towers/records'
import { caseById, sendCase } from '@/domain/report/hazardCase'
import { reportById, sendReport } from '@/domain/report/submission'
import type { QuickNote } from './requests'

/** A report that is being made of a note. */
export interface ReportForm {
  tower?: Tower
  recordRemarks: string
  keys: string
  entity: Classification
  /** What only a defect or only a hazard has. */
  more: Record<string, string>
  /** The server was asked to attach the note's files to this report. It may have done so even if no answer came. */
  filing: boolean
  /** The note itself is reported: this is the next report, about the same tower. */
  isNext?: boolean
}
interface ReportKind {
  title: string
  fields: readonly Field<ReportForm['more']>[]
  tower: (note: QuickNote) => Tower | undefined
  /** The checks before it is sent: the first that fails is told. */
  gaps: (form: ReportForm, photos: number) => Check[]
  send: (record: Params) => Promise<boolean>
  lookUp: typeof caseById
  params: (form: ReportForm) => Params
  /** The user's own reports of this kind. */
  listUrl: string
  open: (row: DangerRecord) => void
  levelOf?: (row: DangerRecord) => string | undefined
  /** The members of `more` that the next report from the same form takes over. */
  goesOnWith?: string[]
}

const items = (...labels: string[]) => labels.map((label, index) => ({ value: String(index + 1), label }))

const defect: ReportKind = {
  title: '缺陷上报',
  fields: defectFields,
  tower: ({ towerId, towerName }) => (towerId ? { id: towerId, towerName: towerName ?? '' } : undefined),
  gaps: defectGaps,
  send: record => sendReport('/recordYJ/insertDangerous', record),
  lookUp: reportById('/recordYJ/getDangerDetail'),
  params: defectParams,
  listUrl: '/recordYJ/historyDangerList',
  open: row => goto('defectsShenHeDetailYJ', { item: row }),
  goesOnWith: ['dangerCheckType'],
}

const hazardLevels = items('危险点', '一般隐患', '重大隐患')
const hazardFields: ReportKind['fields'] = [
  { key: 'recordTowerSection', label: '杆塔区段' },
  { key: 'simpleRemarks', label: '隐患简题', required: true },
  {
    key: 'distance',
    label: '净空距离',
    type: 'number',
    unit: 'm',
    required: true,
    missing: '请输入导线对地/树竹距离！',
  },
  { key: 'dangerSources', label: '隐患来源', items: items('安全大检查', '人工巡视'), required: true },
  { key: 'dangerRange', label: '隐患级别', items: hazardLevels },
  { key: 'defectType', label: '详细类型', items: items('建筑类', '施工类', '树竹类', '其他') },
  { key: 'position', label: '隐患位置' },
  { key: 'graveRemarks', label: '可能后果' },
]
const hazard: ReportKind = {
  title: '隐患上报',
  fields: hazardFields,
  tower: ({ basCTower }) => basCTower,
  gaps: ({ tower, more, recordRemarks }, photos) => [
    [!tower, '请选择杆塔!'],
    [!photos, '请拍摄照片!'],
    ...gaps(hazardFields, more, ['distance']),
    [!recordRemarks, '请输入隐患描述！'],
    ...gaps(hazardFields, more, ['simpleRemarks', 'dangerSources']),
  ],
  send: sendCase,
  lookUp: caseById,
  params: ({ more }) => ({ dangerRecordType: '1', ...sentIn(hazardFields, more) }),
  listUrl: '/olvuHiddenDangerYJ/getDangerRecordList',
  open: ({ id }) => goto('dangerRecordDetails', { id }),
  levelOf: ({ dangerRange }) => hazardLevels.find(({ value }) => value === String(dangerRange))?.label,
}
export const reportKinds = { defect, hazard }
