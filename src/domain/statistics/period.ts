import { reactive } from 'vue'
import { context } from '@/core/context'
import { getNowDate } from '@/core/dates'
import { onNewDay } from '@/core/renewal'
import type { Condition } from '@/kit/filter/listFilter'
import { pickDate } from '@/kit/dates/pickDate'

declare module '@/core/context' {
  interface Context {
    /** The period that the statistics were last looked at for. */
    jcRwBeginCreateDate?: string
    jcRwEndCreateDate?: string
  }
}
export function forgetPeriod() {
  context.jcRwBeginCreateDate = undefined
  context.jcRwEndCreateDate = undefined
}

/**
 * Statistics that are opened later start with this period. If it ends today, they end on the day they are opened; "this
 * year until today" is then the year of that day.
 */
export function publishPeriod({ begin, end }: Range) {
  const usual = thisYear()
  const endsToday = end === usual.end
  context.jcRwBeginCreateDate = endsToday && begin === usual.begin ? undefined : begin
  context.jcRwEndCreateDate = endsToday ? undefined : end
}

export interface Range {
  begin: string
  end: string
}
export const thisYear = (): Range => ({ begin: `${getNowDate().slice(0, 4)}-01-01`, end: getNowDate() })
/** The period last chosen on any of the statistics. If there is none, it is this year until today. */
export const lastPeriod = (): Range => ({
  begin: context.jcRwBeginCreateDate || thisYear().begin,
  end: context.jcRwEndCreateDate || thisYear().end,
})
/** The first day may not lie after the last, nor the last day after today. */
const pickerOf = (which: keyof Range, { begin, end }: Range) =>
  which === 'begin'
    ? { title: '开始日期', min: '2000-01-01', max: end }
    : { title: '结束日期', min: begin, max: getNowDate() }

/**
 * The period of a screen's figures. What is chosen also holds for the next statistics, unless the screen has its `own`.
 */
export function statisticsPeriod(changed: () => unknown, { own = false } = {}) {
  const range = reactive(lastPeriod())
  let usual = thisYear()
  // the figures are renewed by the screen
  onNewDay(() => {
    const former = usual
    usual = thisYear()
    if (range.end !== former.end) return
    range.end = usual.end
    if (range.begin === former.begin) range.begin = usual.begin
  })
  async function choose(which: keyof Range) {
    const date = await pickDate({ ...pickerOf(which, range), value: getNowDate() })
    if (!date) return
    range[which] = date
    if (!own) publishPeriod(range)
    await changed()
  }
  return {
    range,
    /** For a request: returns a function that is false once the user has chosen another period. */
    unchangedSince() {
      const { begin, end } = range
      return () => range.begin === begin && range.end === end
    },
    openBeginDatePicker: () => choose('begin'),
    openEndDatePicker: () => choose('end'),
  }
}
export type Period = ReturnType<typeof statisticsPeriod>

/** A period as two search conditions; a reset makes it this year until today. */
export const periodConditions = (beginKey: string, endKey: string) =>
  (['begin', 'end'] as const).map((which): Condition => ({
    key: which === 'begin' ? beginKey : endKey,
    label: pickerOf(which, thisYear()).title,
    date: form => ({ ...pickerOf(which, { begin: form[beginKey], end: form[endKey] }), value: getNowDate() }),
    cleared: () => thisYear()[which],
  }))
