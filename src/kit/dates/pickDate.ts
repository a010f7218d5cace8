import { openPopup } from '@/core/feedback'

/**
 * A wheel for a date over the screen: `const day = await pickDate({ value: form.day })`. Inside a form, a field with
 * `date: {}` has it.
 */

export interface DateOptions {
  title?: string
  value?: string
  /** "yyyy-MM-dd"; without them any day from 1950 to 2050, as old lines have old dates. */
  min?: string
  max?: string
  /**
   * What is asked for, and so the form of the answer: "yyyy-MM-dd", "yyyy-MM", "yyyy", or a day with "HH:mm" or
   * "HH:mm:ss".
   */
  kind?: 'date' | 'month' | 'year' | 'minute' | 'second'
}
/** The days that a search offers: `date: since(2016)`. */
export const since = (year: number) => ({ min: `${year}-02-01`, max: '2038-11-30' })

/** Asks for a date; nothing when the user gave up. */
export const pickDate = (options: DateOptions = {}) => openPopup<string>(() => import('./DateSheet.vue'), options)
