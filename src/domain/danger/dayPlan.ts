import { context } from '@/core/context'
import { getNowDate } from '@/core/dates'
import { whenOutdated } from '@/core/renewal'

declare module '@/core/context' {
  interface Context {
    /** The day plan that was worked last: what is reported meanwhile belongs to it. */
    dayTaskId?: string
    /** The day ("yyyy-MM-dd") on which it was worked. */
    dayTaskDate?: string
  }
}

/** What is reported from here on belongs to this day plan, until the day ends or another plan is shown. */
export function worksOn(dayTaskId: string) {
  const begin = () => void Object.assign(context, { dayTaskId, dayTaskDate: getNowDate() })
  begin()
  whenOutdated(begin)
}
/** The day plan that is being worked today. */
export const planAtWork = () => (context.dayTaskDate === getNowDate() ? context.dayTaskId : undefined)
