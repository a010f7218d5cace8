import { type Field, shownText, textOf } from '@/kit/form/fields'

/**
 * What was measured, as the user knows it: "96.5%，不合格". He is asked by it whether that is what he means. Of several
 * readings each has its name. The design value, which a form shows in brackets behind the unit, is none.
 */
export function readingText<R>(fields: readonly Field<R>[], record: R, verdict = '') {
  const filled = fields.filter(({ key }) => textOf(record[key]))
  const readings = filled.map(field => {
    const value = shownText(field, record) + (field.unit ?? '').replace(/（.*/, '')
    // a name may end in a number: "次档距1 45m"
    return filled.length > 1 ? `${field.label} ${value}` : value
  })
  return [readings.slice(0, 4).join('、'), verdict].filter(Boolean).join('，')
}
