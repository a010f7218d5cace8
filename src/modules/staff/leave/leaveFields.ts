import type { DictItem } from '@/core/dicts'
import type { Field } from '@/kit/form/fields'
import { takesAlong } from '@/kit/form/takesAlong'
import { datedifference, type Leave } from './application'

/** The days of leave: from the dates, or as the server has them where a date is missing. */
export const daysOf = ({ applyStart, applyEnd, applyDays }: Leave) =>
  String(datedifference(applyStart, applyEnd) ?? applyDays ?? '')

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
      date: {},
      changed: takesAlong('applyStart', 'applyEnd'),
      required: true,
      readonly: locked,
    },
    {
      key: 'applyEnd',
      label: '结束时间',
      date: ({ applyStart }) => ({ min: applyStart?.slice(0, 10) || undefined }),
      required: true,
      readonly: locked,
    },
    { key: 'applyDays', label: '请假天数', unit: '天', computed: daysOf },
    { key: 'applyReason', label: '请假事由', type: 'area', readonly: locked },
  ]
}
