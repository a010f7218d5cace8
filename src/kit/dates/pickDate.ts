import { openPopup } from '@/core/feedback'

export interface DateOptions {
  title?: string
  value?: string
  /** "yyyy-MM-dd"; else what the platform's lines have ever needed. */
  min?: string
  max?: string
  /** What is asked for, and so the form of the answer: "yyyy-MM-dd", "yyyy-MM", "yyyy", or a day with "HH:mm" or "HH:mm:ss". */
  kind?: 'date' | 'month' | 'year' | 'minute' | 'second'
}
/** Asks for a date; nothing when the user gave up. */
export const pickDate = (options: DateOptions = {}) => openPopup<string>(() => import('./DateSheet.vue'), options)
