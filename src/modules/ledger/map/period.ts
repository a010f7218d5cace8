import { reactive } from 'vue'
import { context } from '@/core/context'
import { getNowDate } from '@/core/dates'
import { pickDate } from '@/kit/dates/pickDate'
// declares the members of the context that hold the period
import type {} from '../lines/tzLists'

/** The period of a panel's figures: the one last chosen on any of them, else this year until today. */
export function statisticsPeriod(changed: () => unknown) {
  const today = getNowDate()
  const range = reactive({
    begin: context.jcRwBeginCreateDate || `${today.slice(0, 4)}-01-01`,
    end: context.jcRwEndCreateDate || today,
  })
  /** Lets the screens behind the panel know the period. */
  function publish() {
    context.jcRwBeginCreateDate = range.begin
    context.jcRwEndCreateDate = range.end
  }
  publish()
  async function choose(which: keyof typeof range, title: string, min: string, max: string) {
    const date = await pickDate({ title, value: range[which], min, max })
    if (!date) return
    range[which] = date
    publish()
    await changed()
  }
  return {
    range,
    publish,
    openBeginDatePicker: () => choose('begin', '开始日期', '2000-01-01', range.end),
    openEndDatePicker: () => choose('end', '结束日期', range.begin, getNowDate()),
  }
}
export type Period = ReturnType<typeof statisticsPeriod>
