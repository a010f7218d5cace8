import { towers } from '@/domain/local/towers'
import type { Size } from '@/domain/measure/clamps'
import { labelsOf } from '../frame/source'

type ColumnOf<S> = S extends `welding${infer Where}` ? `welding_${Lowercase<Where>}` : never
/** The column that keeps a size: `welding_leftu` for `weldingLeftu`. */
export const columnOf = (size: Size) => size.replace('welding', 'welding_').toLowerCase() as ColumnOf<Size>

/** The line's voltage in words, as its towers have it; empty when none of them is on the phone. */
export async function gradeOfLine(line_id?: string) {
  const tower = await towers.one({ line_id })
  return tower?.voltageGradeStr || (await labelsOf('VOLTAGE_GRADE'))(tower?.voltage_grade)
}
