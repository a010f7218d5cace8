import { daysFrom, formatDay } from '@/core/dates'
import type { DictItem } from '@/core/dicts'
import { type Field, takesAlong } from '@/kit/form'
import { datedifference, type Leave } from './application'

/** The days of leave: from the dates, or as the server has them where a date is missing. */
export const daysOf = ({ applyStart, applyEnd, applyDays }: Leave) =>
  String(datedifference(applyStart, applyEnd) ?? applyDays ?? '')

/** So many days from today. One slip of a wheel that ran from 1950 to 2050 made 27,395 days of leave. */
const inDays = (days: number) => formatDay(daysFrom(new Date(), days))

/** `types` are what can be applied for; `locked` tells whether this step lets nothing be changed. */
export function leaveFields(types: () => readonly DictItem[] | undefined, locked: () => boolean): Field<Leave>[] {
  return [
    {
      key: 'applyType',
      labelKey: 'applyTypeStr',
      label: '类型',
      // without types no sheet opens
      offers: async () => (types()?.length ? types() : undefined),
      required: true,
      readonly: locked,
    },
    {
      key: 'applyStart',
      label: '开始时间',
      date: () => ({ min: inDays(-365), max: inDays(365) }),
      changed: takesAlong('applyStart', 'applyEnd'),
      required: true,
      readonly: locked,
    },
    {
      key: 'applyEnd',
      label: '结束时间',
      date: ({ applyStart }) => ({ min: applyStart?.slice(0, 10) || inDays(-365), max: inDays(365) }),
      required: true,
      readonly: locked,
    },
    { key: 'applyDays', label: '请假天数', unit: '天', computed: daysOf },
    { key: 'applyReason', label: '请假事由', type: 'area', readonly: locked },
  ]
}
