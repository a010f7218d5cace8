import { pick } from '@/core/feedback'
import { gotoNamed } from '@/core/screens'

/** What a kind of measurement is called, which records are of that kind, and its screens. */
export interface KindRow {
  /** As the user knows it. */
  label: string
  /** Its number among the measurements that a task's tower offers. Drafts on phones are named after it. */
  checkType: string
  /** The code by which a defect names the server's store. */
  guage: string
  /** Kinds may share a store. These members are then what a record, and the request for the list, has for this one. */
  tied?: { status?: string; businessType?: string }
  /** Or the member that a record has only in this kind. */
  part?: 'jckyRanging' | 'jckyRecord'
  /** The list, and the form for a new and for a stored record. Kinds that share them are told apart by `variant`. */
  list: string
  add: string
  edit: string
  variant?: string

  // ---- without signal
  /** Its name in the menu. */
  menu?: string
  phoneList?: string
  phoneAdd?: string
  phoneDetail?: string
  /** The menu opens the form, which leads to the list. In other kinds it is the other way round. */
  formFirst?: boolean
}

type Capital<Name extends string> = Capitalize<Name>
const capital = <Name extends string>(name: Name) => (name.charAt(0).toUpperCase() + name.slice(1)) as Capital<Name>
/** The usual names of the screens: `towerSlant`, `addTowerSlant`, `editTowerSlant`. */
const online = <const Name extends string>(name: Name) =>
  ({ list: name, add: `add${capital(name)}`, edit: `edit${capital(name)}` }) as const
/** The same without signal: `offline_towerSlantList`, `offline_addTowerSlant`, `offline_towerSlantDetail`. */
const offline = <const Name extends string>(name: Name) =>
  ({
    phoneList: `offline_${name}List`,
    phoneAdd: `offline_add${capital(name)}`,
    phoneDetail: `offline_${name}Detail`,
  }) as const
const crossing = { guage: '9', ...online('detectionJcky'), ...offline('jcky') } as const
/** The fittings of a span have one list on the phone, and each a form of its own. */
const fitting = <const Name extends string>(status: string, name: Name) =>
  ({
    guage: '4',
    tied: { status },
    ...online(name),
    add: `edit${capital(name)}`,
    ...offline(name),
    phoneList: 'offline_tubeLineList',
    formFirst: true,
  }) as const

// prettier-ignore
/**
 * Every kind of measurement, in the order of the menu without signal. This table loads with the home, as the screens
 * follow from it. All else of a kind stands in its own file in `kinds/`.
 */
const rows = {
  theodolite: { label: '交叉跨越(经纬仪)', checkType: '5', ...crossing, part: 'jckyRanging', variant: '经纬仪', menu: '交叉跨越测量' },
  rangefinder: { label: '交叉跨越(测距仪)', checkType: '5.2', ...crossing, part: 'jckyRecord', variant: '测距仪', add: 'addJckyRecord', edit: 'editJckyRecord' },
  conductorClamp: { label: '导线耐张线夹', checkType: '4', ...fitting('1', 'tubeLine'), add: 'addTubeLine', menu: '导线耐张线夹' },
  conductorSleeve: { label: '导线接续管', checkType: '4.2', ...fitting('2', 'tubeLinexj'), menu: '导线接续管' },
  groundClamp: { label: '地线耐张线夹', checkType: '4.3', ...fitting('3', 'tubeLinedn'), menu: '地线耐张线夹' },
  groundSleeve: { label: '地线接续管', checkType: '4.4', ...fitting('4', 'tubeLinedj'), menu: '地线接续管' },
  earthing: {
    label: '接地电阻', checkType: '1', guage: '1', ...online('lineResistance'), menu: '接地电阻测量',
    phoneList: 'ysResistanceRecord_Offline', phoneAdd: 'ysResistance_addOffline', phoneDetail: 'ysResistanceRecord_OfflineDetail',
  },
  slant: { label: '杆塔倾斜', checkType: '2', guage: '2', ...online('towerSlant'), ...offline('towerSlant'), menu: '杆塔倾斜测量' },
  spanEnd: { label: '档端法', checkType: '6', guage: '5', ...online('facheLine'), ...offline('facheLine'), menu: '档端法弧垂' },
  crossSpan: { label: '隔档法', checkType: '7', guage: '6', ...online('fallochiLine'), ...offline('fallochiLine'), phoneDetail: 'offline_fallochiLineDetai', menu: '隔档法弧垂' },
  subSpans: { label: '次档距', checkType: '3', guage: '3', ...online('timeSpan'), ...offline('timeSpan'), menu: '次档距测量' },
  bolts: { label: '螺栓紧固率', checkType: '8', guage: '8', ...online('boltRate') },
  isolatedSpan: { label: '孤立档驰度观测', checkType: '10', guage: '5', tied: { businessType: '1' }, ...online('solitaryLine') },
  foundation: { label: '基础检查', checkType: '9', guage: 'F', ...online('basicInspect'), add: 'editBasicInspect' },
} as const satisfies Record<string, KindRow>
type Rows = typeof rows
export type KindName = keyof Rows
/** The kinds that are measured without signal too. */
export type PhoneKind = { [Name in KindName]: Rows[Name] extends { phoneAdd: string } ? Name : never }[KindName]
export const measurementKinds: Record<KindName, KindRow> = rows
export const kindNames = Object.keys(rows) as KindName[]

/** Whether a stored measurement is of this kind, by the members that tell it from others in the same store. */
export const isOfKind = ({ tied = {}, part }: KindRow, record: object) =>
  Object.entries(tied).every(([key, value]) => String(Reflect.get(record, key)) === value) &&
  (!part || !!Reflect.get(record, part))

type Screen = 'list' | 'add' | 'edit' | 'phoneList' | 'phoneAdd' | 'phoneDetail'
type StateOf<Row, Which extends Screen> = Row extends Record<Which, infer State extends string> ? State : never
/** A state for each kind that has such a screen; where kinds share it, for the first of them. */
export const statesOfEach = <Which extends Screen, State>(which: Which, state: (code: KindName) => State) =>
  Object.fromEntries(
    [...kindNames].reverse().flatMap(code => {
      const name = measurementKinds[code][which]
      return name ? [[name, state(code)]] : []
    }),
  ) as Record<StateOf<Rows[KindName], Which>, State>

/** What the menu without signal offers. */
export const phoneMenu = Object.values(measurementKinds).flatMap(({ menu, formFirst, phoneAdd, phoneList }) =>
  menu ? [{ name: menu, state: (formFirst ? phoneAdd : phoneList)! }] : [],
)

/** Why a form is open, as its opener says it: see `purposeOf`. */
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

/** Asks what is to be measured at a task's tower, and opens its form. Foundations are checked in stage "1" only. */
export async function chooseCheckType(tower: TaskTower, ysStage?: string | number) {
  const { foundation, ...others } = measurementKinds
  const kinds = Object.values(others).sort((a, b) => Number(a.checkType) - Number(b.checkType))
  if (String(ysStage) === '1') kinds.push(foundation)
  const chosen = await pick('选择检测类型！', kinds, kind => kind.label)
  if (chosen) gotoNamed(chosen.add, { type: '5', tower })
}
