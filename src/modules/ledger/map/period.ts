import { reactive } from 'vue'
import { context } from '@/core/context'
import { getNowDate } from '@/core/dates'
import { pickDate } from '@/kit/dates/pickDate'

declare module '@/core/context' {
  interface Context {
    /** The period that the statistics were last looked at for. */
    jcRwBeginCreateDate?: string
    jcRwEndCreateDate?: string
  }
}
export function forgetPeriod() {
  context.jcRwBeginCreateDate = context.jcRwEndCreateDate = undefined
}

/** The period of a panel's figures: the one last chosen on any of them, else this year until today. */
export function statisticsPeriod(changed: () => unknown) {
  const today = getNowDate()
  const range = reactive({
    begin: context.jcRwBeginCreateDate || `${today.slice(0, 4)}-01-01`,
    end: context.jcRwEndCreateDate || today,
  })
  async function choose(which: keyof typeof range, title: string, min: string, max: string) {
    const date = await pickDate({ title, value: range[which], min, max })
    if (!date) return
    range[which] = date
    context.jcRwBeginCreateDate = range.begin
    context.jcRwEndCreateDate = range.end
    await changed()
  }
  return {
    range,
    openBeginDatePicker: () => choose('begin', '开始日期', '2000-01-01', range.end),
    openEndDatePicker: () => choose('end', '结束日期', range.begin, getNowDate()),
  }
}
export type Period = ReturnType<typeof statisticsPeriod>
