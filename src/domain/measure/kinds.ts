import { pick } from '@/core/feedback'
import { http, type Params, refusedInWords, RequestFailed } from '@/core/http'
import { asList } from '@/core/locals'
import { gotoNamed, type StateName } from '@/core/screens'
import { taken } from '@/domain/danger/dangerRecord'

/** New from the list, looked at, changed, shown from a defect, measured again for a defect, new at a task's tower. */
export type Mode = '0' | '1' | '2' | '3' | '4' | '5'
/** Some lists of a task call the tower's id `towerId`, others `id`. */
export interface TaskTower {
  towerId?: string
  id?: string
  towerNo?: string
  lineId?: string
  lineName?: string
  voltageGrade?: string
}
/** What every online form opens with. */
export interface FormParams<Item = object> {
  item?: Item
  type?: Mode
  tower?: TaskTower
  /** "001" when a re-check was begun among the defects of a task's tower, and so ends there. */
  tzType?: string
}

interface Kind {
  label: string
  add: StateName
  edit: StateName
  list: StateName
  /** Where the server lists its records. */
  url: string
  params?: Params
}
const kind = (label: string, add: StateName, edit: StateName, list: StateName, family: string, params?: Params) =>
  ({ label, add, edit, list, url: `/${family}/list`, params }) satisfies Kind

// prettier-ignore
/** The kinds of measurement, by their check type. */
export const kinds = {
  '1': kind('接地电阻', 'addLineResistance', 'editLineResistance', 'lineResistance', 'olvuLineResistance', { type: '1' }),
  '2': kind('杆塔倾斜', 'addTowerSlant', 'editTowerSlant', 'towerSlant', 'olvuTowerSlant'),
  '3': kind('次档距', 'addTimeSpan', 'editTimeSpan', 'timeSpan', 'olvuTimeSpan'),
  '4': kind('导线耐张线夹', 'addTubeLine', 'editTubeLine', 'tubeLine', 'olvuTubeLine', { status: '1' }),
  '4.2': kind('导线接续管', 'editTubeLinexj', 'editTubeLinexj', 'tubeLinexj', 'olvuTubeLine', { status: '2' }),
  '4.3': kind('地线耐张线夹', 'editTubeLinedn', 'editTubeLinedn', 'tubeLinedn', 'olvuTubeLine', { status: '3' }),
  '4.4': kind('地线接续管', 'editTubeLinedj', 'editTubeLinedj', 'tubeLinedj', 'olvuTubeLine', { status: '4' }),
  '5': kind('交叉跨越(经纬仪)', 'addDetectionJcky', 'editDetectionJcky', 'detectionJcky', 'detectionJcky'),
  '5.2': kind('交叉跨越(测距仪)', 'addJckyRecord', 'editJckyRecord', 'detectionJcky', 'detectionJcky'),
  '6': kind('档端法', 'addFacheLine', 'editFacheLine', 'facheLine', 'facheLineApp'),
  '7': kind('隔档法', 'addFallochiLine', 'editFallochiLine', 'fallochiLine', 'fallochiLineApp'),
  '8': kind('螺栓紧固率', 'addBoltRate', 'editBoltRate', 'boltRate', 'boltRate'),
  '10': kind('孤立档驰度观测', 'addSolitaryLine', 'editSolitaryLine', 'solitaryLine', 'facheLineApp', { businessType: '1' }),
  '9': kind('基础检查', 'editBasicInspect', 'editBasicInspect', 'basicInspect', 'basicInspect'),
}
export type CheckType = keyof typeof kinds

/** The server's newest records of a kind: among them is one whose answer got lost, if it arrived. */
export async function latestOf<Item>(checkType: CheckType, quiet = false) {
  const { url, params } = kinds[checkType]
  const asked = { ...params, pageNo: 1, pageSize: 200, sortType: '0' }
  const answer = await http<{ list?: Item[] } | undefined>({ method: 'post', url, params: asked, quiet })
  // a list that is refused does not say that it did not arrive
  if (quiet ? refusedInWords(answer) : !taken(answer)) throw new RequestFailed(url, 200)
  return asList(answer.t?.list)
}

// ---- from a task ------------------------------------------------------------------------------------------------

const offered: CheckType[] = ['1', '2', '3', '4', '4.2', '4.3', '4.4', '5', '5.2', '6', '7', '8', '10']
/** Asks what is to be measured at a task's tower, and opens its form. Foundations are checked in stage "1" only. */
export async function chooseCheckType(tower: TaskTower, ysStage?: string | number) {
  const checkTypeList = String(ysStage) === '1' ? [...offered, '9' as const] : offered
  const chosen = await pick('选择检测类型！', checkTypeList, one => kinds[one].label)
  if (chosen) gotoNamed(kinds[chosen].add, { type: '5', tower })
}

// ---- from a defect ----------------------------------------------------------------------------------------------

/** What tells apart the kinds that share a defect's code. */
export interface TiedRecord {
  id?: string
  dangerId?: string
  status?: string | number
  businessType?: string | number
  jckyRanging?: object
  jckyRecord?: object
}
/** The member in which a defect brings its measurements, by its `guage`. */
export const measurementLists = {
  '1': 'detectionClresistanceList',
  '2': 'towerSlantList',
  '3': 'timeSpanList',
  '4': 'tubeLineList',
  '5': 'facheLineList',
  '6': 'fallochiLineList',
  '8': 'boltRateList',
  '9': 'detectionJckyList',
} as const
export type Guage = keyof typeof measurementLists
export type MeasuredDefect = { id?: string; guage?: string | number } & {
  [List in (typeof measurementLists)[Guage]]?: TiedRecord[]
}

/** Nothing for a record that fits none. */
export function checkTypeOf(record: TiedRecord, guage?: string | number): CheckType | undefined {
  const fittings: Record<string, CheckType> = { 1: '4', 2: '4.2', 3: '4.3', 4: '4.4' }
  const byGuage: Record<string, CheckType | undefined> = {
    1: '1',
    2: '2',
    3: '3',
    4: fittings[String(record.status)],
    5: String(record.businessType) === '1' ? '10' : '6',
    6: '7',
    8: '8',
    9: record.jckyRecord ? '5.2' : record.jckyRanging && '5',
    F: '9',
  }
  return byGuage[String(guage)]
}

/** Shows a measurement behind a defect ("3"), or begins its re-check ("4"). */
export function openMeasurement(
  item: TiedRecord,
  guage: string | number | undefined,
  type: '3' | '4',
  tzType?: string,
) {
  const checkType = checkTypeOf(item, guage)
  if (checkType === '9') {
    if (type === '3') gotoNamed('basicInspectDetail' satisfies StateName, { item })
  } else if (checkType) gotoNamed(kinds[checkType].edit, { item, type, ...(tzType && { tzType }) })
}

/** The measurement that a re-check of the defect starts from; nothing for a defect that came of none. */
export const lastMeasurement = (defect: MeasuredDefect) =>
  asList(defect[measurementLists[defect.guage as Guage]]).at(-1)
export function measureAgain(defect: MeasuredDefect, tzType?: string) {
  const last = lastMeasurement(defect)
  // without the defect's id the re-check would be an ordinary record, and raise a second defect
  if (last) openMeasurement({ ...last, dangerId: last.dangerId || defect.id }, defect.guage, '4', tzType)
}
