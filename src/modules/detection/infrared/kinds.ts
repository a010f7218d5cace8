import { uriText } from '@/core/decodedTwice'
import { notice } from '@/core/feedback'
import type { Params } from '@/core/http'
import { resultTone } from '@/domain/detection/results'
import { type Check, exact, type Field, type Member, membersOf } from '@/kit/form'
import type { Detection } from '../frame/formTable'
import { freeText } from '../frame/wire'
import { spotDictionaries } from './assumed'
import { calculateWX, type Temperatures } from './temperatures'

/** One spot of a tower, seen through a thermal camera or by X-rays. */
export interface Spot extends Detection, Temperatures {
  detectDateStr?: string
  /** The day on which a new record was begun. The client adds it, to find the record after a lost answer. */
  begunOn?: string
  companyId?: string
  companyName?: string
  officeId?: string
  officeName?: string
  implementationUnit?: string
  /** The other circuit on the same tower. */
  lineTtId?: string
  lineTtName?: string
  towerTtId?: string
  towerTtNo?: string
  sizeSide?: string
  phase?: string
  conclusion?: string
  conclusionName?: string
  remarks?: string
  /** Infrared only; `detectUserId` names all who took part, joined by commas. */
  detectPart?: string
  tempDiff?: string
  relativeTempDiff?: string
  radiationCoefficient?: string
  detectUserId?: string
  /** X-ray only; `userId` is its `detectUserId`. */
  subConductor?: string
  abnormalDescription?: string
  userId?: string
}

/** In what an infrared and an X-ray detection differ. */
export interface SpotKind {
  code: 'HWJC' | 'XGJC'
  /** As its requests spell it: `/detect/save<family>`. */
  family: string
  list: 'infraredList' | 'xRayList'
  form: 'addInfrared' | 'addXRry'
  /** The member that names its people, in a record and in a search. */
  people: 'detectUserId' | 'userId'
  /** The dictionary of its conclusions. */
  conclusions: string
  /** What is entered after side and phase. */
  findings: readonly Field<Spot>[]
  checks(record: Spot): Check[]
  /** What only this kind sends, or encodes in its own way. */
  sends(record: Spot): Params
  /** Whether a saved record is offered to the problem library. */
  failed(record: Spot): boolean
  /** Whether its conclusion is a pass, where `failed` does not say so. */
  passes?(record: Spot): boolean
}

export const lengths = { implementationUnit: 49, abnormalDescription: 84, remarks: 84 }
/** The server decodes these texts twice more. */
export const twiceEncoded = (text: string) => uriText(text.replaceAll('%', '%25'))

const tooLong = (record: Spot, key: keyof typeof lengths, label: string): Check => [
  (record[key]?.length ?? 0) > lengths[key],
  `${label}文本过长，请酌情减少！`,
]
const lacks = (record: Spot, key: Member<Spot>, text: string): Check => [!String(record[key] ?? '').trim(), text]
const placeChecks = (record: Spot) => [
  lacks(record, 'towerId', '请选择检测杆塔'),
  lacks(record, 'sizeSide', '请选择大小号侧'),
  lacks(record, 'phase', '请选择相别'),
]

const temperatures = [
  ['environmentTemp', '环境温度'],
  ['normalTemperature', '正常温度'],
  ['detectTemp', '检测温度'],
] as const
const temperature = ([key, label]: (typeof temperatures)[number]): Field<Spot> => ({
  key,
  label,
  type: 'number',
  signed: true,
  unit: '℃',
  required: true,
  clean(text) {
    if (!(Number(text) > 100)) return text
    void notice(`${label}请小于100℃！`)
    return '100'
  },
})

export const infrared: SpotKind = {
  code: 'HWJC',
  family: 'Infrared',
  list: 'infraredList',
  form: 'addInfrared',
  people: 'detectUserId',
  conclusions: 'JC_RESULT',
  findings: [
    { key: 'detectPart', label: '检测部位', dict: spotDictionaries.detectPart, required: true },
    ...temperatures.map(temperature),
    { key: 'tempDiff', label: '温差', unit: '℃', computed: record => calculateWX(record).tempDiff },
    { key: 'relativeTempDiff', label: '相对温差', computed: record => calculateWX(record).percent },
    { key: 'radiationCoefficient', label: '辐射系数', type: 'number', required: true },
  ],
  checks: record => [
    tooLong(record, 'remarks', '备注'),
    lacks(record, 'implementationUnit', '请填写实施单位'),
    tooLong(record, 'implementationUnit', '实施单位'),
    ...placeChecks(record),
    lacks(record, 'detectPart', '请选择检测部位'),
    ...temperatures.map(([key, label]): Check => [!exact(record[key]), `请填写${label}`]),
    lacks(record, 'radiationCoefficient', '请填写辐射系数'),
    lacks(record, 'conclusion', '请选择检测结果'),
  ],
  sends: record => ({
    ...membersOf(record, ['detectPart', ...temperatures.map(([key]) => key), 'radiationCoefficient']),
    ...membersOf(calculateWX(record), ['tempDiff', 'relativeTempDiff']),
    ...membersOf(record, ['remarks'], twiceEncoded),
  }),
  // "1" is the one conclusion that passes
  failed: record => String(record.conclusion) !== '1',
}

export const xRay: SpotKind = {
  code: 'XGJC',
  family: 'XRay',
  list: 'xRayList',
  form: 'addXRry',
  people: 'userId',
  conclusions: 'xray_result',
  findings: [
    { key: 'subConductor', label: '子导线号', dict: spotDictionaries.subConductor, required: true },
    freeText({ key: 'abnormalDescription', label: '异常情况', type: 'area' }, lengths.abnormalDescription),
  ],
  checks: record => [
    tooLong(record, 'implementationUnit', '实施单位'),
    tooLong(record, 'abnormalDescription', '异常情况'),
    tooLong(record, 'remarks', '备注'),
    lacks(record, 'implementationUnit', '请填写实施单位'),
    ...placeChecks(record),
    lacks(record, 'subConductor', '请选择子导线号'),
    lacks(record, 'conclusion', '请选择检测结果'),
  ],
  sends: record => ({
    ...membersOf(record, ['subConductor']),
    ...membersOf(record, ['abnormalDescription'], twiceEncoded),
    ...membersOf(record, ['remarks'], uriText),
  }),
  // only the server judges a picture: its answer says where no problem is wanted
  failed: () => true,
  passes: ({ conclusionName }) => resultTone(conclusionName) === 'good',
}
