import { reactive } from 'vue'
import { openPopup } from '@/core/feedback'
import type { Params } from '@/core/http'
import { classificationChain, classificationFields, classifiedAs } from '@/domain/classification/classification'
import type { Classification } from '@/domain/classification/riskLibrary'
import type { DangerRecord } from '@/domain/danger/dangerRecord'
import { whereFields } from '@/domain/danger/reportedFields'
import { dictItems, type Field } from '@/kit/form'

const rows = ['sblx', 'sdsb', 'sbbj', 'fxlx', 'fxbx'] as const
/** The choice "/" stands for "does not apply". */
const pickers = whereFields.map(({ key, label, dict }): Field<Record<string, string>> => ({
  key,
  label,
  labelKey: `${key}Label`,
  knownOnly: true,
  dict: async () => [{ label: '/', value: '' }, ...((await dictItems(dict)) ?? [])],
}))
/** On the server "999" stands for no choice, and "@" for "#". */
const none = '999'
const written = (value = '') => value.replaceAll('#', '@') || none
const read = (value: unknown) => (String(value) === none ? '' : String(value ?? '').replaceAll('@', '#'))
/** Where on the tower a defect was reported. */
const whereOf = (record: DangerRecord) => Object.fromEntries(whereFields.map(({ key }) => [key, read(record[key])]))

/** A reviewer's correction of the report. `fields` is what he has saved on the sheet: his decision takes it along. */
export function assessment() {
  const state = reactive({ chosen: {} as Classification, where: {} as Record<string, string>, fields: {} as Params })
  const chain = classificationChain(() => state.chosen, { library: 'om', rows, dangerType: () => 2 })
  return Object.assign(state, {
    begin: (record: DangerRecord) =>
      Object.assign(state, { chosen: classifiedAs(record, rows), where: whereOf(record), fields: {} }),
    /** Opens the sheet; false when the user left it: what he has changed there is undone. */
    async saveAssess() {
      const before = { chosen: { ...state.chosen }, where: { ...state.where } }
      if (!(await openPopup(() => import('./AssessSheet.vue'), { chain, pickers, where: state.where }))) {
        Object.assign(state, before)
        return false
      }
      // the facility is not corrected
      const { sdss: _, sdssstr: __, ...levels } = classificationFields(state.chosen, 'om')
      // an emptied level goes out as an empty text: if it were left out, the server would keep the old one
      const ids = Object.fromEntries(rows.map(level => [level, levels[level] ?? '']))
      const where = Object.fromEntries(pickers.map(({ key }) => [key, written(state.where[key])]))
      state.fields = { ...levels, ...ids, ...where }
      return true
    },
  })
}
