import type { DictItem } from '@/core/dicts'
import { showToastTop } from '@/core/feedback'
import { localDefectTypes, localDictItems } from '@/domain/baseData/baseData'
import { isRequired } from '@/domain/classification/classification'
import type { Classification } from '@/domain/classification/riskLibrary'
import { kindName } from '@/domain/danger/dangerRecord'
import type { FormColumns, LocalDanger } from '@/domain/local/dangers'
import { levelNames } from '@/domain/local/riskLibrary'
import { storedTowersNear, type Point } from '@/domain/local/towers'
import type { Check, Field, Telling } from '@/kit/form'
import { type OfflineTower, planTowersNear, type TowerRow } from './reportTower'

/** What has been filled in, but for photos and voice notes. */
export interface ReportForm extends FormColumns {
  tower?: OfflineTower
  /** A risk mostly has an empty type: only this tells that it has been chosen. */
  typeName?: string
  gradeName?: string
  keys: string
  entity: Classification
  recordRemarks: string
  /** Of a stored report: the rows of the files that the user has taken out of it. They go when it is saved. */
  removed?: string[]
}
interface Filled extends ReportForm {
  photos: number
  /** The phone has a risk library to classify by. */
  library: boolean
}

/** What one of the offline report forms has of its own. */
export interface Edition {
  /** The towers to pick from. */
  near(at: Point): Promise<TowerRow[]>
  /** What the user is told where `near` finds none: from which list he can report at any other tower. */
  elsewhere?: string
  /** After a shot with "dangerOptions" the form offers to draw on the photo; "bridge" brings its own way to do that. */
  camera: 'dangerOptions' | 'bridge'
  /** What a photo says at its foot. */
  mark(tower: string, entity: Classification): string
  /**
   * The record is classified in three steps and a detailed class. The form has speech input; the others have a button
   * that records a voice note while it is held.
   */
  upgraded?: true
  /** What the user chooses beside the tower. */
  fields: Field<ReportForm>[]
  /** `gaps` are those of the fields. */
  checks(form: Filled, gaps: Check[]): Check[]
  tellBy: Telling
  /** What the user has to know of his choices before he reports. */
  note?(form: ReportForm): string | undefined
  /** Columns beyond those that every report has. */
  columns?(form: ReportForm): Partial<LocalDanger> | Promise<Partial<LocalDanger>>
  /** Its files go up with a patrol record, which wants their order. */
  numbered?: true
  /** Back from the list of reports, the grade has to be chosen anew. */
  forgetsGrade?: true
}

/** Offers what the phone has of its base data. */
const offered = (load: () => Promise<DictItem[]>) => async () => {
  const items = await load()
  if (items.length) return items
  showToastTop('没有可选项，请联网后下载基础数据')
}
const grades = offered(() => localDictItems('DANGER_TYPE_DESCRIBE_GRADE'))
const type: Field<ReportForm> = {
  key: 'dangerRecordType',
  labelKey: 'typeName',
  label: '风险判定',
  missing: '请判定风险！',
  offers: offered(() => localDictItems('DANGER_RECORD_TYPE')),
}
const grade: Field<ReportForm> = {
  key: 'dangerRange',
  labelKey: 'gradeName',
  label: '风险等级',
  offers: grades,
}
const category: Field<ReportForm> = {
  key: 'defect_type',
  labelKey: 'defectTypeStr',
  label: '详细分类',
  required: true,
  missing: '请选择详细分类...',
  offers: offered(async () => (await localDefectTypes()).map(({ id, name = '' }) => ({ value: id, label: name }))),
}

const partOf = ({ sbbj_value_str: part }: Classification, after = '') => (part ? `(${part})${after}` : '')
const labels = (entity: Classification) => ({
  sdssstr: entity.sdss_value_str,
  SBLXSTR: entity.sblx_value_str,
  SDSBSTR: entity.sdsb_value_str,
  SBBJSTR: entity.sbbj_value_str,
  FXLXSTR: entity.fxlx_value_str,
  FXBXSTR: entity.fxbx_value_str,
})

const plain: Edition = {
  near: storedTowersNear,
  camera: 'dangerOptions',
  mark: (tower, entity) => `${tower}${partOf(entity)}<br/>${entity.fxlx_value_str ?? ''}`,
  fields: [type, grade],
  checks: (form, gaps) => [
    [!form.tower, '请选择杆塔！'],
    ...gaps,
    [!form.recordRemarks, '请填写描述！'],
    [!form.photos, '请拍摄照片！'],
    [!form.tower?.lineId, '您所选择的杆塔线路为空，请重新选择！'],
  ],
  tellBy: 'toast',
}
const maintenance: Edition = {
  ...plain,
  fields: [type, grade].map(field => ({ ...field, required: true })),
  tellBy: 'notice',
  // its reviewers work on defects alone
  note: ({ dangerRecordType: type, typeName }) =>
    typeName && type !== '2' ? `这里只登记缺陷，提交后${kindName(type)}会存为缺陷` : undefined,
  columns: () => ({ dangerRecordType: '2' }),
}
const dayPlan: Edition = {
  ...plain,
  near: planTowersNear,
  elsewhere: '1公里内没有计划中的杆塔。其他杆塔请在“随手拍”的杆塔列表中点“上报”。',
  camera: 'bridge',
  mark: (tower, entity) => `${tower}${partOf(entity, '<br/>')}${entity.fxlx_value_str ?? ''}`,
  async columns({ entity, tower }) {
    // device and part come from the library: the form joins their names by a dash, which these may hold too
    const { sdsbStr, sbbjStr } = await levelNames({ SDSB: entity.sdsb_value, SBBJ: entity.sbbj_value })
    return { ...labels(entity), SDSBSTR: sdsbStr, SBBJSTR: sbbjStr, recordTowerName: tower?.towerName }
  },
  numbered: true,
  forgetsGrade: true,
}
const upgraded: Edition = {
  ...plain,
  upgraded: true,
  mark: tower => tower,
  fields: [
    category,
    {
      ...grade,
      type: 'radio',
      offers: undefined,
      dict: grades,
      required: true,
      missing: '请选择风险等级...',
    },
  ],
  checks({ tower, dangerRecordType, entity, recordRemarks, photos, library }, gaps) {
    // without a library on the phone no level can be chosen, and none is required
    const lacks = (level: 'sblx' | 'sdsb' | 'sbbj') => library && isRequired(level) && !entity[`${level}_value`]
    const kind = kindName(dangerRecordType)
    return [
      [!tower, '请选择杆塔...'],
      [lacks('sblx'), `请选择${kind}部件...`],
      [lacks('sdsb'), `请选择${kind}部位...`],
      [lacks('sbbj'), '请选择部位种类...'],
      ...gaps,
      [!recordRemarks, '请填写风险描述...'],
      [!photos, '请拍摄照片...'],
    ]
  },
  tellBy: 'notice',
  columns: ({ entity, dangerRecordType }) => ({ ...labels(entity), dangerRecordType: dangerRecordType || '0' }),
}
export const editions = { plain, maintenance, dayPlan, upgraded }
export type EditionName = keyof typeof editions
