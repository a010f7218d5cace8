import { pick } from '@/core/feedback'
import type { Params } from '@/core/http'
import { asList } from '@/core/locals'
import { gotoNamed, type StateName } from '@/core/screens'
import { counted, serverPage } from '@/kit/list/serverPage'

/** 0 new from the list, 1 looked at, 2 changed, 3 shown from a defect, 4 measured again for it, 5 new from a task. */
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

/** What tells apart the kinds that share a store. */
export interface TiedRecord {
  id?: string
  dangerId?: string
  status?: string | number
  businessType?: string | number
  jckyRanging?: object
  jckyRecord?: object
}
/**
 * Where the server keeps measurements, named as in its requests. A defect names the store in `guage`, and has its
 * measurements in `records`.
 */
export const stores = {
  olvuLineResistance: { guage: '1', records: 'detectionClresistanceList' },
  olvuTowerSlant: { guage: '2', records: 'towerSlantList' },
  olvuTimeSpan: { guage: '3', records: 'timeSpanList' },
  olvuTubeLine: { guage: '4', records: 'tubeLineList' },
  facheLineApp: { guage: '5', records: 'facheLineList' },
  fallochiLineApp: { guage: '6', records: 'fallochiLineList' },
  boltRate: { guage: '8', records: 'boltRateList' },
  detectionJcky: { guage: '9', records: 'detectionJckyList' },
  basicInspect: { guage: 'F', records: 'basicInspectList' },
} as const
type Store = (typeof stores)[keyof typeof stores]
export type Guage = Store['guage']

interface Sharing {
  /** What its list asks for. */
  params?: Params
  /** Which records of the store are of this kind. */
  fits?(record: TiedRecord): boolean
}
const kind = (
  label: string,
  add: StateName,
  edit: StateName,
  list: StateName,
  store: keyof typeof stores,
  { params, fits = () => true }: Sharing = {},
) => ({ label, add, edit, list, url: `/${store}/list`, params, fits, guage: stores[store].guage })
const having = (key: 'status' | 'businessType', value: string): Sharing => ({
  params: { [key]: value },
  fits: record => String(record[key]) === value,
})

// prettier-ignore
/** The kinds of measurement, by their check type. */
export const measurementKinds = {
  '1': kind('接地电阻', 'addLineResistance', 'editLineResistance', 'lineResistance', 'olvuLineResistance', { params: { type: '1' } }),
  '2': kind('杆塔倾斜', 'addTowerSlant', 'editTowerSlant', 'towerSlant', 'olvuTowerSlant'),
  '3': kind('次档距', 'addTimeSpan', 'editTimeSpan', 'timeSpan', 'olvuTimeSpan'),
  '4': kind('导线耐张线夹', 'addTubeLine', 'editTubeLine', 'tubeLine', 'olvuTubeLine', having('status', '1')),
  '4.2': kind('导线接续管', 'editTubeLinexj', 'editTubeLinexj', 'tubeLinexj', 'olvuTubeLine', having('status', '2')),
  '4.3': kind('地线耐张线夹', 'editTubeLinedn', 'editTubeLinedn', 'tubeLinedn', 'olvuTubeLine', having('status', '3')),
  '4.4': kind('地线接续管', 'editTubeLinedj', 'editTubeLinedj', 'tubeLinedj', 'olvuTubeLine', having('status', '4')),
  '5': kind('交叉跨越(经纬仪)', 'addDetectionJcky', 'editDetectionJcky', 'detectionJcky', 'detectionJcky', { fits: record => !!record.jckyRanging }),
  '5.2': kind('交叉跨越(测距仪)', 'addJckyRecord', 'editJckyRecord', 'detectionJcky', 'detectionJcky', { fits: record => !!record.jckyRecord }),
  '6': kind('档端法', 'addFacheLine', 'editFacheLine', 'facheLine', 'facheLineApp'),
  '7': kind('隔档法', 'addFallochiLine', 'editFallochiLine', 'fallochiLine', 'fallochiLineApp'),
  '8': kind('螺栓紧固率', 'addBoltRate', 'editBoltRate', 'boltRate', 'boltRate'),
  '10': kind('孤立档驰度观测', 'addSolitaryLine', 'editSolitaryLine', 'solitaryLine', 'facheLineApp', having('businessType', '1')),
  '9': kind('基础检查', 'editBasicInspect', 'editBasicInspect', 'basicInspect', 'basicInspect'),
}
export type CheckType = keyof typeof measurementKinds
/** The check of a tower's foundation. It is not checked again from a defect. */
const foundation = '9' satisfies CheckType
const checkTypes = (Object.keys(measurementKinds) as CheckType[]).sort((a, b) => Number(a) - Number(b))

/** The server's records of a kind, the latest measurement first. */
export function latestOf<Item>(checkType: CheckType, { pageNo = 1, quiet = false } = {}) {
  const { url, params } = measurementKinds[checkType]
  return serverPage<Item>(pageNo, {
    method: 'post',
    url,
    params: { ...params, sortType: '0' },
    success: null,
    // an answer without a list must not pass for "no records"
    mustList: true,
    paging: counted(200),
    quiet,
  })
}

// ---- from a task ------------------------------------------------------------------------------------------------

/** Asks what is to be measured at a task's tower, and opens its form. Foundations are checked in stage "1" only. */
export async function chooseCheckType(tower: TaskTower, ysStage?: string | number) {
  const checkTypeList: CheckType[] = checkTypes.filter(checkType => checkType !== foundation)
  if (String(ysStage) === '1') checkTypeList.push(foundation)
  const chosen = await pick('选择检测类型！', checkTypeList, checkType => measurementKinds[checkType].label)
  if (chosen) gotoNamed(measurementKinds[chosen].add, { type: '5', tower })
}

// ---- from a defect ----------------------------------------------------------------------------------------------

type MeasuredDefect = { id?: string; guage?: string | number } & { [List in Store['records']]?: TiedRecord[] }

/** Of two kinds that fit, the later one is meant: each 孤立档 (10) would also pass for a 档端法 (6). */
export const checkTypeOf = (record: TiedRecord, guage?: string | number) =>
  checkTypes.findLast(
    checkType => measurementKinds[checkType].guage === String(guage) && measurementKinds[checkType].fits(record),
  )

/** Shows a measurement behind a defect ("3"), or begins its re-check ("4"). */
export function openMeasurement(
  item: TiedRecord,
  guage: string | number | undefined,
  type: '3' | '4',
  tzType?: string,
) {
  const checkType = checkTypeOf(item, guage)
  if (!checkType) return
  if (checkType !== foundation) gotoNamed(measurementKinds[checkType].edit, { item, type, ...(tzType && { tzType }) })
  else if (type === '3') gotoNamed('basicInspectDetail' satisfies StateName, { item })
}

/** The measurement that a defect's re-check starts from. A defect of a foundation, or found without one, has none. */
export function lastMeasurement(defect: MeasuredDefect) {
  const store = Object.values(stores).find(
    ({ guage }) => guage !== stores.basicInspect.guage && guage === String(defect.guage),
  )
  return store && asList(defect[store.records]).at(-1)
}
export function measureAgain(defect: MeasuredDefect, tzType?: string) {
  const last = lastMeasurement(defect)
  // without the defect's id the re-check would be an ordinary record, and raise a second defect
  if (last) openMeasurement({ ...last, dangerId: last.dangerId || defect.id }, defect.guage, '4', tzType)
}
