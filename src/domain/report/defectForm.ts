import type { Params } from '@/core/http'
import { classificationFields } from '@/domain/classification/classification'
import type { Classification } from '@/domain/classification/riskLibrary'
import { defectFields, type DefectDetails, sentIn } from '@/domain/danger/reportedFields'
import { type Check, gaps } from '@/kit/form'

// A defect as the O&M edition reports it, at a tower or from a quick note.

interface DefectForm {
  /** `problemId` names its entry in the problem library, when the defect comes from a failed detection. */
  tower?: { id: string; problemId?: string }
  recordRemarks: string
  entity: Classification
  more: DefectDetails
}

export const defectGaps = ({ tower, entity, more, recordRemarks }: DefectForm, photos: number): Check[] => [
  [!tower, '请选择杆塔！'],
  [!entity.sblx_value, '请选择部件！'],
  [!entity.sdsb_value, '请选择部件种类！'],
  [!entity.sbbj_value, '请选择部位！'],
  [!entity.fxlx_value, '请选择缺陷描述！'],
  [!entity.fxbx_value, '请选择缺陷分类！'],
  ...gaps(defectFields, more),
  [!recordRemarks, '请填写问题描述！'],
  [!photos, '请拍摄照片！'],
]

export const defectParams = ({ tower, entity, more }: DefectForm): Params => ({
  ...classificationFields(entity, 'om'),
  dangerRange: entity.fxdj_value,
  dangerRecordType: '2',
  ...sentIn(defectFields, more),
  problemId: tower?.problemId ?? '',
})
