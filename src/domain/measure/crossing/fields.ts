import { type Check, enterInto, exact, type Field, type Member, textOf, writeOut } from '@/kit/form'
import { type Part, reading, signed, trimmed } from '../measurement'
import { alwaysEmptying, refuse, type Source } from '../places'
import {
  calculateDcDistance,
  type Coded,
  type Crossing,
  type CrossingSource,
  type Height,
  heightBetween,
  refusedHeights,
  theodoliteReadings,
} from './clearance'

export const mustChoose = { required: true, placeholder: '请选择(必填)' }
const coded = (key: Coded, label: string): Field<Crossing> => ({ key, labelKey: `${key}Name`, label, ...mustChoose })

export const gradeField = <R extends Crossing>(
  source: Pick<Source, 'dict'>,
  empties: readonly Member<R>[],
): Field<R> => ({
  key: 'voltageGrade',
  labelKey: 'voltageGradeName',
  label: '电压等级',
  dict: source.dict('VOLTAGE_GRADE'),
  empties,
  ...mustChoose,
})

/** What is crossed, in the order of the form. Any choice of a type, also of the same one, empties the level. */
export function crossedFields({ dict, levels }: CrossingSource) {
  return {
    type: alwaysEmptying<Crossing>({
      ...coded('kywType', '跨越物类型'),
      dict: dict('JCGL_KYW_TYPE'),
      empties: ['kywLevel', 'kywLevelName'],
    }),
    level: {
      ...coded('kywLevel', '跨越物等级'),
      title: '跨越等级',
      offers: async ({ kywType }) => (kywType ? levels(kywType) : refuse('请先选择跨越物类型！')),
    },
    name: { key: 'kywName', label: '跨越物名称', required: true },
    theirTower: { key: 'kywGth', label: '跨越物杆塔号' },
    method: { ...coded('kywMethod', '跨越方式'), dict: dict('JCGL_KYW_METHOD') },
    status: { ...coded('jckyStatus', '跨越状态'), dict: dict('JCGL_KYW_STATUS') },
  } satisfies Record<string, Field<Crossing>>
}

/** The user has changed a reading: the clearance follows from the readings again. */
function dropStoredClearance(crossing: Crossing) {
  delete crossing.storedClearance
}

/** Leaves up to nine digits before the point and two after it; of "07" it leaves "7". */
export function checknum(text: string) {
  const withoutZero = text.replace(/^0(?=[^.])/, '')
  const number = withoutZero.match(/^\d+\.?\d*/)?.[0] ?? ''
  return trimmed(9, 2)(number)
}

const angleLabel = (n: 1 | 2) => `仪器至被跨物夹角β${n}`
export const angleField = (n: 1 | 2): Field<Crossing> => ({
  key: `angle${n}D`,
  angle: [`angle${n}F`, `angle${n}M`],
  label: `β${n}`,
})
export function theodoliteParts(clean = trimmed(9, 3)): Part<Crossing>[] {
  const angle = (n: 1 | 2): Part<Crossing> => ({
    title: angleLabel(n),
    folded: false,
    fields: [
      {
        ...angleField(n),
        // what is crossed may lie below the instrument
        signed: true,
        clean: signed(clean),
        changed: dropStoredClearance,
        onLeave: crossing => writeOut(crossing, theodoliteReadings),
      },
    ],
  })
  const label = '水平距离'
  const missing = '请输入仪器至被测点水平距离！'
  return [
    {
      title: '仪器至被测点',
      fields: [reading({ key: 'horDistancesm', label, unit: 'm', missing, clean, changed: dropStoredClearance })],
    },
    angle(1),
    angle(2),
    { title: '计算结果', fields: [{ key: 'jcDistance', label: '交跨距离', unit: 'm', computed: calculateDcDistance }] },
  ]
}
/** Says of each angle whether its degrees, minutes or seconds are missing. */
export const angleChecks = (crossing: Crossing): Check[] =>
  ([1, 2] as const).flatMap(n =>
    (['D', 'F', 'M'] as const).map((part, at): Check => [
      !exact(crossing[`angle${n}${part}`]),
      `请输入${angleLabel(n)}${'度分秒'[at]}！`,
    ]),
  )

/** The user has typed into this height, so it no longer counts as refused: if it is empty now, it counts as 0. */
function dropRefusal(crossing: Crossing, key: Height) {
  const others = refusedHeights(crossing).filter(other => other !== key)
  if (others.length) enterInto(crossing, { refused: others.join() })
  else delete crossing.refused
}
/** A height that is no number is emptied when the user leaves its field; `noNumber` may tell him. */
export function rangefinderFields(noNumber?: (key: Height) => void): Field<Crossing>[] {
  const height = (key: Height, label: string): Field<Crossing> => ({
    key,
    label,
    type: 'number',
    unit: 'm',
    placeholder: '请输入',
    required: key === 'ddjl',
    changed(crossing) {
      dropStoredClearance(crossing)
      dropRefusal(crossing, key)
    },
    // also runs before each save, for a field that the user has been in. A refused height is empty by then, so the user
    // is not told twice
    onLeave(crossing) {
      const text = textOf(crossing[key])
      if (text.trim() && !exact(text)) {
        // noted as the user's entry, so that his draft keeps it (`changed` does not run for this)
        enterInto(crossing, { refused: [...refusedHeights(crossing), key].join(), [key]: '' })
        noNumber?.(key)
      } else {
        // an empty text in place of `undefined`: from here on an empty height counts as 0
        crossing[key] = text
      }
    },
  })
  return [
    { key: 'distancesm', label: '仪器距离', type: 'number', unit: 'm' },
    { key: 'angle', label: '仪器角度', type: 'number', unit: '°', signed: true },
    height('ddjl', '导线对地最近距离'),
    height('bkywgd', '被跨物高度'),
    { key: 'jkjj', label: '净空距离', unit: 'm', computed: heightBetween },
    { key: 'surveywd', label: '测量温度', unit: '℃' },
  ]
}
