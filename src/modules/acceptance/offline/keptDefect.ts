import { alert } from '@/core/feedback'
import { makeId } from '@/core/ids'
import type { YsTower } from '@/domain/acceptance/defect'
import { type DefectForm, defectForm } from '@/domain/acceptance/defectForm'
import { type DangerFile, dangerRecords, type LocalDanger } from '@/domain/local/dangers'
import type { LocalTower } from '@/domain/local/towers'
import { gradeNamed } from '@/domain/danger/grades'
import type { Attached } from '@/domain/offlineReport/keptFiles'
import { isInDoubt } from '@/kit/upload/outcomes'

// From the form of a defect to its rows on the phone, and back.

interface KeptTower extends YsTower {
  towerName?: string
  longitude_gps?: string
  latitude_gps?: string
}
export interface KeptForm extends DefectForm<KeptTower> {
  /** In a change: the stored files that remain, once the user has taken one out or drawn on it. */
  left?: string[]
}

export function keptTower(tower: LocalTower): KeptTower {
  const { id, tower_name, tower_no, line_id, line_name, longitude_gps, latitude_gps } = tower
  return {
    id,
    towerName: tower_name,
    towerNo: tower_no,
    lineId: line_id,
    lineName: line_name,
    longitude_gps,
    latitude_gps,
  }
}

/** The members of the form and of its tower, each with its column on the phone. */
const formColumns = {
  sbbj: 'SBBJ',
  sbbjstr: 'SBBJSTR',
  sdsb: 'SDSB',
  sdsbstr: 'SDSBSTR',
  fxlx: 'FXLX',
  fxlxstr: 'FXLXSTR',
  fxbx: 'FXBX',
  fxbxstr: 'FXBXSTR',
  sdss: 'SDSS',
  sdssstr: 'sdssstr',
  qxlb: 'qxlb',
  qxlbstr: 'qxlbstr',
  dangerArea: 'danger_area',
  recordFinishRemarks: 'recordFinishRemarks',
  defectType: 'defect_type',
  defectTypeStr: 'defectTypeStr',
} as const
const towerColumns = {
  id: 'recordTower',
  towerName: 'recordTowerName',
  towerNo: 'towerNo',
  lineId: 'recordLine',
  lineName: 'recordLineName',
  longitude_gps: 'recordJdGps',
  latitude_gps: 'recordWdGps',
} as const
type Columns<Member extends string> = Record<Member, keyof LocalDanger>
const written = <Member extends string>(columns: Columns<Member>, from: Partial<Record<NoInfer<Member>, string>>) =>
  Object.fromEntries((Object.keys(columns) as Member[]).map(member => [columns[member], from[member]]))
const read = <Member extends string>(columns: Columns<Member>, row: LocalDanger) =>
  Object.fromEntries((Object.keys(columns) as Member[]).map(member => [member, row[columns[member]] ?? ''])) as Record<
    Member,
    string
  >

export const columnsOf = (form: KeptForm): Partial<LocalDanger> => ({
  ...written(formColumns, form),
  ...written(towerColumns, form.tower!),
})
export const formOf = (row: LocalDanger): KeptForm => defectForm(read(formColumns, row), read(towerColumns, row))

/** The name of the draft with changes that are not submitted yet. */
export const changeDraft = ({ id }: Pick<LocalDanger, 'id'>) => `myDangerUpdate_offline_${id}`
/** A defect that may have arrived stands still until its next upload has found out; the user is told so. */
export async function mayChange(id: string) {
  // the home leads back to a change that was begun before the upload
  const isHere = (await dangerRecords.count({ id, posted: null })) > 0
  const isFree = isHere && !(await isInDoubt(id))
  const text = isHere
    ? '该缺陷上次上传没有收到答复，服务器可能已有这条记录。请先再次上传，再修改。'
    : '该缺陷已上传，不能再修改。您填写的内容没有提交，请与已上传的记录核对。'
  if (!isFree) void alert('提示', text)
  return isFree
}
export const isSubmitted = ({ dangerRange }: LocalDanger) => dangerRange === '2'
export function stateOf(row: LocalDanger) {
  if (row.posted) return '已上传'
  return isSubmitted(row) ? '待上传' : '未提交'
}
export function toneOf(row: LocalDanger) {
  if (row.posted) return 'good'
  return isSubmitted(row) ? undefined : 'warn'
}

export const placeOf = ({ recordLineName = '', towerNo = '' }: LocalDanger) => recordLineName + towerNo
export const factsOf = (row: LocalDanger) =>
  [
    ['杆塔', placeOf(row)],
    ['发现时间', row.startTimeStr],
    ['部件类型', row.SBBJSTR],
    ['部件种类', row.SDSBSTR],
    ['缺陷部位', row.FXLXSTR],
    ['缺陷位置', row.FXBXSTR],
    ['塔材编号', row.danger_area],
    ['具体点位', row.sdssstr],
    ['缺陷类别', row.qxlbstr],
    ['缺陷性质', gradeNamed(row.defectTypeStr)],
    ['缺陷标准描述', row.recordFinishRemarks],
    ['状态', stateOf(row), toneOf(row)],
  ] as const

/**
 * The rows of a defect's files: voice notes (`type` 2), then photos (1). A file that it `had` before keeps its id: the
 * server may know that already.
 */
export function fileRows(record_id: string, { photos, voices }: Attached, had: DangerFile[] = []): DangerFile[] {
  function row(filepath: string, order_num: number) {
    const { id = makeId(), sent } = had.find(old => old.filepath === filepath) ?? {}
    return { id, record_id, filepath, order_num, sent }
  }
  return [
    ...voices.notes.map((note, at) => ({ ...row(note.file, at), type: '2', millisecond: String(note.seconds) })),
    ...photos.photos.map((photo, at) => ({ ...row(photo.file, at), type: '1', show: '1' })),
  ]
}
