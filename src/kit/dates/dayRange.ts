import { reactive } from 'vue'
import { getNowDate } from '@/core/dates'
import { choices } from './choices'
import { pickDate } from './pickDate'

interface Options {
  /** It opens from there until today. */
  since?: 'today' | 'month' | 'year'
  /** Runs after each choice. */
  changed?: () => unknown
}
/** From one day to another, both "yyyy-MM-dd" and both in sight; `DayRange.vue` draws them. */
export function dayRange({ since = 'today', changed }: Options = {}) {
  const { onChoice, tell } = choices(changed)
  const today = getNowDate()
  const range = reactive({
    kind: 'range' as const,
    onChoice,
    from: { today, month: `${today.slice(0, 7)}-01`, year: `${today.slice(0, 4)}-01-01` }[since],
    to: today,
    async pick(end: 'from' | 'to') {
      const day = await pickDate({
        title: end === 'from' ? '开始日期' : '结束日期',
        value: range[end],
        min: '2016-02-01',
      })
      if (!day) return
      range[end] = day
      // an end that passes the other takes it along: no request asks for days that run backwards
      if (range.from > range.to) range.from = range.to = day
      await tell()
    },
  })
  return range
}
export type DayRange = ReturnType<typeof dayRange>
