import { exact, type Field, type Member, textOf } from '@/kit/form'

// What the measurements of a new line's acceptance have in common. Each kind has a file in `kinds/`.

/** A measurement as its form holds it: what was chosen and typed, and nothing that follows from it. */
export interface Measurement {
  id?: string
  voltageGrade?: string
  lineId?: string
  lineName?: string
  /** The tower. For sub-spans and clamps it is the span, with the numbers of its ends; for a sag see `Sag`. */
  towerId?: string
  towerNo?: string
  examiner?: string
  examinerName?: string
  /**
   * When it was measured, to the second: the time at which the form was opened, or a later one where the readings have
   * been changed since.
   */
  inspectionDate?: string
  remarks?: string
  /** The defect that it checks again. */
  dangerId?: string
}

/** The codes differ from kind to kind. With the `tone` "bad" the measurement has failed, and raises a defect. */
export interface Verdict {
  code: string
  text: string
  tone: 'good' | 'warn' | 'bad'
}
/** The two verdicts under a kind's codes, which are "1" and "2" in most. */
export function verdicts({ passed, failed } = { passed: '1', failed: '2' }) {
  const pass: Verdict = { code: passed, text: '合格', tone: 'good' }
  const fail: Verdict = { code: failed, text: '不合格', tone: 'bad' }
  return {
    of: (passes: boolean) => (passes ? pass : fail),
    /** Of a stored record; servers send codes as numbers too. */
    byCode: (code: unknown) => [pass, fail].find(verdict => verdict.code === String(code)),
  }
}
export const hasFailed = (verdict?: Verdict) => verdict?.tone === 'bad'

/** A titled part of a form or a detail. */
export interface Part<R> {
  title: string
  fields: readonly Field<R>[]
  readonly?: boolean
  /** Whether the part is folded at first. Left out, it cannot be folded. */
  folded?: boolean
}

/**
 * Whether a size is less than half of what it should be, or more than double. It may then be in the wrong unit or lack
 * its decimal point, and a rule that has only an upper or only a lower limit could let it pass.
 */
export function isFarOff(measured: unknown, expected: unknown) {
  const [size, usual] = [exact(measured), exact(expected)]
  return !!size && !!usual?.gt(0) && (size.times(2).lt(usual) || size.gt(usual.times(2)))
}
/** Stands in front of the question before the save. */
export const farOffInWords = (names: readonly string[]) =>
  names.length ? `${names.join('、')}数值少见，请核对单位和小数点。` : ''

/** A row that is only shown. */
export const shown = <R>(key: Member<R>, label: string, unit?: string): Field<R> => ({
  key,
  label,
  unit,
  readonly: true,
})
export const remarks: Field<Measurement> = { key: 'remarks', label: '备注', type: 'area' }
export const closing: Part<Measurement> = {
  title: '其他',
  fields: [shown('examinerName', '测量人'), shown('inspectionDate', '测量时间'), remarks],
}

/** Leaves so many digits on either side of the first point, and drops what follows a second. */
export const trimmed = (whole: number, decimals: number) => (text: string) => {
  const [before, after] = text.replace(/[^\d.]/g, '').split('.')
  return before.slice(0, whole) + (after === undefined ? '' : `.${after.slice(0, decimals)}`)
}
/** The same for a number that may lie below zero. */
export const signed = (clean: (text: string) => string) => (text: string) =>
  text.startsWith('-') ? `-${clean(text.slice(1))}` : clean(text)
/**
 * Degrees, minutes and seconds as seconds; nothing while one of the three is still empty. A minus counts for the whole
 * angle: -0°30′ looks down, and -5°30′ further down than -5°.
 */
export function angleSeconds(...parts: unknown[]) {
  const [d, f, m] = parts.map(part => exact(part)?.abs())
  if (!d || !f || !m) return undefined
  const size = d.times(3600).plus(f.times(60)).plus(m)
  const isNegative = parts.some(part => textOf(part).startsWith('-'))
  return isNegative ? size.neg() : size
}
/** A number that is read off an instrument; `whole` and `decimals` say how many digits it may have. */
export const reading = <R extends object>(
  field: Field<R>,
  { whole, decimals } = { whole: 9, decimals: 3 },
): Field<R> => ({
  type: 'number',
  required: true,
  placeholder: '请输入',
  clean: trimmed(whole, decimals),
  ...field,
})
