import { notice } from '@/core/feedback'
import type { Dictionary, Field, Member, Offer } from '@/kit/form'
import type { Measurement } from './measurement'

export interface Line {
  lineId: string
  lineName?: string
  voltageGrade?: string
}
export interface Tower {
  id: string
  towerNo?: string
}
/** A span with spacer rods. The forms for sub-spans and for clamps choose from these. */
export interface Span {
  id: string
  /** The id of the tower at which it begins. */
  startTower?: string
  startTowerNo?: string
  endTowerNo?: string
  startTowerType?: string
  endTowerType?: string
  rodsNumbers?: string | number
}
/** A stretch between two rods: its number, and the length it was designed for. */
export interface SubSpan {
  sName?: string
  sDistance?: string
}

/** Where a form's choices come from: the server, or the tables on the phone. */
export interface Source<T extends Tower = Tower, S extends Span = Span> {
  dict(type: string): Dictionary
  /** The lines under acceptance; with a grade, those of that voltage. Nothing when the user has been told why. */
  lines(voltageGrade?: string): Promise<Line[] | undefined>
  towers(lineId: string): Promise<T[]>
  /** The lines that have spans with rods. */
  spanLines(): Promise<Line[] | undefined>
  spans(lineId: string): Promise<S[]>
  subSpans(spanId: string): Promise<SubSpan[]>
}

/** Tells the user over the form why a tap does nothing: for 1.1 seconds, as in all forms of measurements. */
export const refuse = (text: string) => void notice(text, 1100)

/** The choice of another power line empties the tower or span, and what `alsoEmpties` names. */
export const lineField = <R extends Measurement>(
  lines: (record: R) => Promise<Line[] | undefined>,
  alsoEmpties: readonly Member<R>[] = [],
): Field<R> => ({
  key: 'lineId',
  labelKey: 'lineName',
  label: '线路名称',
  required: true,
  empties: ['towerId', 'towerNo', ...alsoEmpties],
  offers: async record =>
    (await lines(record))?.map(({ lineId, lineName = '', voltageGrade }) => ({
      value: lineId,
      label: lineName,
      also: (voltageGrade === undefined ? {} : { voltageGrade }) as Partial<R>,
    })),
})
/**
 * For forms in which any choice, also the same again, empties what hangs on the field. When a draft comes back this
 * runs too, but what the user has entered stays.
 */
export const alwaysEmptying = <R extends object>(field: Field<R>): Field<R> => ({
  ...field,
  changed(record) {
    for (const key of field.empties ?? []) Object.assign(record, { [key]: Array.isArray(record[key]) ? [] : '' })
    return field.changed?.(record)
  },
})

const ofChosenLine =
  <R extends Measurement>(offers: (lineId: string) => Promise<Offer<R>[]>) =>
  async ({ lineId }: R) =>
    lineId ? offers(lineId) : refuse('请先选线路！')

/** `also` says what a chosen tower brings into the record beside its id and number. */
export const towerField = <R extends Measurement, T extends Tower>(
  source: Pick<Source<T>, 'towers'>,
  also?: (tower: T) => Partial<R>,
): Field<R> => ({
  key: 'towerId',
  labelKey: 'towerNo',
  label: '杆塔编号',
  required: true,
  missing: '请选择杆塔！',
  offers: ofChosenLine(async lineId =>
    (await source.towers(lineId)).map(tower => ({ value: tower.id, label: tower.towerNo ?? '', also: also?.(tower) })),
  ),
})

/** What most kinds choose as their place. */
export const lineAndTower = <R extends Measurement>(source: Source): Field<R>[] => [
  alwaysEmptying(lineField<R>(() => source.lines())),
  towerField<R, Tower>(source),
]

/** The numbers of the two towers, with the `separator` between them. */
export const spanName = (span: Pick<Span, 'startTowerNo' | 'endTowerNo'>, separator: string) =>
  span.startTowerNo || span.endTowerNo ? `${span.startTowerNo ?? ''}${separator}${span.endTowerNo ?? ''}` : ''
/** Takes the place of `towerField` where a span is measured: its id then stands under `towerId`. */
export const spanField = <R extends Measurement, S extends Span>(
  source: Pick<Source<Tower, S>, 'spans'>,
  separator: string,
  also?: (span: S) => Partial<R>,
): Field<R> => ({
  key: 'towerId',
  labelKey: 'towerNo',
  label: '档号',
  required: true,
  offers: ofChosenLine(async lineId =>
    (await source.spans(lineId)).map(span => ({
      value: span.id,
      label: spanName(span, separator),
      also: also?.(span),
    })),
  ),
})
