import { reactive } from 'vue'
import { openPopup } from '@/core/feedback'
import type { Params } from '@/core/http'
import { classificationChain, classificationFields, classifiedAs } from '@/domain/classification/classification'
import type { Classification } from '@/domain/classification/riskLibrary'
import type { DangerRecord } from '@/domain/danger/dangerRecord'
import { whereFields } from '@/domain/report/defectForm'
import { dictItems } from '@/kit/form/dictionaries'
import type { Field } from '@/kit/form/fields'

const rows = ['sblx', 'sdsb', 'sbbj', 'fxlx', 'fxbx'] as const
/** "/" says that it does not apply. */
const pickers = whereFields.map(({ key, label, dict }): Field<Record<string, string>> => ({
  key,
  label,
  labelKey: `${key}Label`,
  offers: async () => [{ label: '/', value: '' }, ...((await dictItems(dict)) ?? [])],
}))

/** A reviewer's correction of what was reported. Once it is saved it goes with each attempt at the record's step. */
export function assessment() {
  const state = reactive({ chosen: {} as Classification, where: {} as Record<string, string>, fields: {} as Params })
  const chain = classificationChain(() => state.chosen, { library: 'om', rows, dangerType: () => 2 })
  return Object.assign(state, {
    begin: (record: DangerRecord) =>
      Object.assign(state, { chosen: classifiedAs(record, rows), where: {}, fields: {} }),
    /** Opens the sheet; false when the user left it. */
    async saveAssess() {
      if (!(await openPopup(() => import('./AssessSheet.vue'), { chain, pickers, where: state.where }))) return false
      const { sdss: _, sdssstr: __, ...levels } = classificationFields(state.chosen, 'om')
      // the server's word for none, and its way to write "#"
      const where = pickers.map(({ key }) => [key, String(state.where[key] ?? '').replaceAll('#', '@') || '999'])
      state.fields = { ...levels, ...Object.fromEntries(where) }
      return true
    },
  })
}
