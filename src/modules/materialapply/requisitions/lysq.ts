import { lineChecks, linesField, type MaterialLine, materialLines } from '@/domain/material/lines'
import { findMaterialByType } from '@/domain/material/tree'
import { recordDraft, repeatable } from '@/kit/saving'
import { type Field, passes } from '@/kit/form'
import { applying } from './applying'
import { dzStatus, saveLySq } from './assumed'
import { wldwList } from './choices'
import { editable, type Requisition, writtenAlike } from './requests'

export interface Opening {
  item?: Requisition
  /** "1" when `item` is edited, with these lines. */
  type?: '0' | '1'
  materialLists?: MaterialLine[]
}

/** The form of a requisition of the first generation: a new one, or the stored `item`. */
export function lysqCtrl({ item = {}, type, materialLists }: Opening) {
  const storedUnit = item.applicationUnit
  const fresh = () => ({
    unitId: storedUnit?.id ?? '',
    unitName: storedUnit?.name ?? '',
    rootName: item.rootName ?? '',
    lines: editable(materialLists),
  })
  const draft = recordDraft({
    name: `lysq_${item.id ?? ''}`,
    fresh,
    fields: () => [...fields, linesField('lines', form => form.lines)],
  })
  async function units() {
    const listed = await wldwList()
    const others = listed.filter(unit => unit.value !== storedUnit?.id)
    const offered = storedUnit ? [{ value: storedUnit.id, label: storedUnit.name }, ...others] : listed
    // the name is sent too: with `also`, it is looked up again when a draft comes back
    return offered.map(unit => ({ ...unit, also: { unitName: unit.label } }))
  }
  const fields: Field<ReturnType<typeof fresh>>[] = [
    { key: 'unitId', labelKey: 'unitName', label: '外来单位', offers: units },
    { key: 'rootName', label: '领用事由' },
  ]
  const kind = item.dzStatus || dzStatus.plain
  const save = applying(draft, {
    isComplete: () => passes(lineChecks(draft.form.lines), 'alert'),
    request() {
      const { unitId, unitName, rootName, lines } = draft.form
      const applicationUnit = unitId ? { id: unitId, name: unitName } : undefined
      const { id, materialCode } = item
      return saveLySq({ id, materialCode, dzStatus: kind, applicationUnit, rootName }, lines)
    },
    lookUp: item.id ? repeatable : writtenAlike(() => ({ dzStatus: kind, rootName: draft.form.rootName })),
  })
  return {
    title: type === '1' ? '修改领用申请' : '领用申请',
    draft,
    fields,
    edit: materialLines(() => draft.form, 'lines', { tree: findMaterialByType, inStockOnly: true }),
    save,
  }
}
