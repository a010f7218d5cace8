import { notYet } from '@/kit/dates/format'
import type { Field } from '@/kit/form'
import { circuitFields } from '@/domain/detection/circuitFields'
import type { Verdict } from '../frame/formTable'
import {
  allPoints,
  coefficients,
  corrected,
  failureAt,
  isMeasured,
  judge,
  judgedPoints,
  ohms,
  type Point,
  points,
  shownPoints,
} from './judgement'
import { type Earthing, earthingDict } from './requests'

/** How long the earthing screens show a notice. */
export const noticeMs = 1100

type Fields = Field<Earthing>[]

/** The middle of the range: with the lowest one, a tower might pass only because nobody had set the coefficient. */
export const usualCoefficient = '1.6'

/** The place of a record that exists already. */
export const placeShown: Fields = [
  { key: 'lineName', label: '线路名称', readonly: true },
  { key: 'towerNo', label: '杆塔编号', readonly: true },
  ...circuitFields,
]

const towerTypes = earthingDict('JCGL_towerType')
export const towerType: Field<Earthing> = {
  key: 'towerType',
  labelKey: 'towerTypeStr',
  label: '结构类型',
  title: '杆塔结构类型',
  dict: towerTypes,
  required: true,
  // the self-supporting tower is in old records only
  offers: async () => (await towerTypes())?.filter(({ value }) => String(value) !== '2'),
}
export const design: Field<Earthing> = {
  key: 'design',
  label: '设计电阻值',
  type: 'number',
  unit: 'Ω',
  placeholder: '不填按不合格处理',
}
/** `only`: it is set by the buttons, and cannot be typed. */
export const jjxs: Field<Earthing> = { key: 'jjxs', label: '季节系数', step: { by: 0.1, ...coefficients, only: true } }
export const instrument: Field<Earthing> = {
  key: 'instrument',
  labelKey: 'instrumentStr',
  label: '测量仪器型号',
  dict: earthingDict('JCGL_INSTRUMENT'),
}
export const method: Field<Earthing> = {
  key: 'stantanceStates',
  label: '改造方式',
  dict: earthingDict('JCGL_STANRANCESTATES'),
}
export const times: Fields = [
  { key: 'createDate', label: '开始时间', date: { kind: 'second' } },
  {
    key: 'examineTime',
    label: '检测时间',
    date: { kind: 'second' },
    caution: ({ examineTime }) => notYet(examineTime),
  },
]
export const remarks: Field<Earthing> = { key: 'remarks', label: '备注', type: 'area' }

function readingCaution(record: Earthing, point: Point) {
  if (!isMeasured(record, point)) return
  if (!judgedPoints(record.towerType).includes(point)) return '此杆塔类型不判定该点'
  if (!ohms(record[`gauged${point}`])) return '不是有效的数字'
}
/** Why a stored record fails at a point. One that has passed may have done so by a design value that was typed for it. */
export const storedFailure = (record: Earthing, point: Point) =>
  record.gaugeflag === '0' ? undefined : failureAt(record, point, record[`gauged${point}2`])
interface PointOptions {
  /** Shows the corrected readings that were saved, and does not reckon them anew. */
  stored?: boolean
  /** A third row for each point. */
  extra?: { label: string; unit?: string; text(record: Earthing, point: Point): string | undefined }
}
/** The measured and the corrected reading of each point. */
export const pointFields = ({ stored, extra }: PointOptions = {}) =>
  allPoints.flatMap((point): Fields => {
    const name = point.toUpperCase()
    const row = { unit: 'Ω', when: (record: Earthing) => shownPoints(record).includes(point) }
    const reading: Field<Earthing> = { ...row, key: `gauged${point}`, label: `接地电阻值${name}`, type: 'number' }
    const result: Field<Earthing> = { ...row, key: `gauged${point}2`, label: `换算值${name}` }
    const note = extra && {
      ...row,
      key: `note${point}` as const,
      label: extra.label + name,
      unit: extra.unit,
      computed: (record: Earthing) => extra.text(record, point) || '—',
    }
    return [
      { ...reading, placeholder: '实测值', caution: record => readingCaution(record, point) },
      stored
        ? { ...result, warns: record => !!storedFailure(record, point) }
        : {
            ...result,
            computed: record => corrected(record[`gauged${point}`], record.jjxs),
            caution: record => failureAt(record, point),
          },
      ...(note ? [note] : []),
    ]
  })

export const verdicts: Record<string, Required<Verdict> | undefined> = {
  0: { text: '合格', tone: 'good' },
  1: { text: '不合格', tone: 'bad' },
}
/** What the readings say as they stand. A pass names the points that were not measured. */
export function verdictOf(record: Earthing): Verdict | undefined {
  const { gaugeflag, lacks } = judge(record)
  if (!gaugeflag) {
    // without a tower `lacks` would ask for its type, but the tower is chosen first
    const hasTower = record.towerId || record.towerType
    return { text: hasTower ? lacks : '请选择杆塔！' }
  }
  const unmeasured = points(record.towerType).filter(point => !isMeasured(record, point))
  if (gaugeflag === '1' || !unmeasured.length) return verdicts[gaugeflag]
  return { text: `合格（${unmeasured.join('、').toUpperCase()}未测）`, tone: 'warn' }
}
