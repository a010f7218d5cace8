import { notice } from '@/core/feedback'
import type { Field } from '@/kit/form'

/** A text that is cut while it is typed, at the length that the server stores. A longer stored one stays whole. */
export const freeText = <R>(field: Field<R>, most: number): Field<R> => ({
  ...field,
  clean(text, before) {
    if (text.length <= Math.max(most, before.length)) return text
    void notice(`${field.label}文本输入过长，请酌情减少！`, 400)
    // an emoji is two of these characters, and half of one cannot be encoded
    return before.length > most ? before : text.slice(0, most).replace(/[\ud800-\udbff]$/, '')
  },
})
