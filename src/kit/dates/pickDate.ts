import { openPopup } from '@/core/feedback'

export interface DateOptions {
  title?: string
  value?: string
  /** "yyyy-MM-dd"; without them it reaches as far back as lines were built. */
  min?: string
  max?: string
  /** What is asked for, and so the form of the answer: "yyyy-MM-dd", "yyyy-MM", "yyyy", or a day with "HH:mm" or "HH:mm:ss". */
  kind?: 'date' | 'month' | 'year' | 'minute' | 'second'
}
/** The days that a search offers. */
export const since = (year: number) => ({ min: `${year}-02-01`, max: '2038-11-30' })

/** Asks for a date; nothing when the user gave up. */
export const pickDate = (options: DateOptions = {}) => openPopup<string>(() => import('./DateSheet.vue'), options)
