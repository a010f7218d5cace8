import { shallowRef } from 'vue'
import { formatDay, readDate } from '@/core/dates'
import { http, ok } from '@/core/http'
import { byId, recordDraft } from '@/kit/saving'
import { type Field, gaps, passes } from '@/kit/form'
import { loadOnce, orNothing } from '@/kit/load'
import { applying } from './applying'
import { formTwoApp, saveDelayTwoApp } from './assumed'
import { delayNumber, delayOf, type Requisition, requisitionFacts } from './requests'

/** The application to keep the materials of a requisition for longer. */
export function lysqTwoDelayFormCtrl({ item }: { item: { id: string; backFlag?: string } }) {
  /** What is to be kept for longer. The form can do without it. */
  const requisition = shallowRef<Requisition>({})
  const state = loadOnce(async () => {
    const stored = await orNothing(formTwoApp(item.id))
    requisition.value = stored?.materialLyRequisition ?? {}
  })
  const fresh = () => ({ planReturnTime: '', remark: '' })
  const draft = recordDraft({ name: `lysqTwoDelayForm_${item.id}`, fresh, fields: () => fields })
  const fields: Field<ReturnType<typeof fresh>>[] = [
    {
      key: 'planReturnTime',
      label: '延期至',
      date() {
        const due = readDate(requisition.value.planReturnTime)
        return { min: formatDay(due && due > new Date() ? due : new Date()) }
      },
      required: true,
      missing: '请选择归还日期！',
    },
    { key: 'remark', label: '延期原因', type: 'area', required: true },
  ]
  const save = applying(draft, {
    isComplete: () => passes(gaps(fields, draft.form), 'alert'),
    refusals: {},
    single: true,
    request: () => saveDelayTwoApp({ ...item, ...draft.form }),
    lookUp: byId(
      async id => {
        const answer = await http(delayOf(id))
        if (ok(answer, '1')) return { rows: [] }
        const number = delayNumber(answer)
        return number ? { rows: [number] } : { refused: '' }
      },
      () => item.id,
    ),
  })
  return {
    title: '延期申请',
    state,
    facts: () => requisitionFacts(requisition.value),
    draft,
    fields,
    save,
  }
}
