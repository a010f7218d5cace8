import { alert, loading, once } from '@/core/feedback'
import { asList } from '@/core/locals'
import { lineChecks, linesField, type MaterialLine, materialLines, newLine } from '@/domain/material/lines'
import { findMaterialByrId } from '@/domain/material/requisitions'
import { pickMaterial, type TreeMaterial } from '@/domain/material/tree'
import { recordDraft, repeatable } from '@/kit/saving'
import { type Field, gaps, passes } from '@/kit/form'
import { loadOnce } from '@/kit/load'
import { applying } from './applying'
import { withinStock } from './areaStock'
import { dzStatus, saveLySq } from './assumed'
import { areaField, treeOf } from './choices'
import { editable, type Requisition, type Urgent, urgentData, type UrgentData, writtenAlike } from './requests'

export interface Opening {
  item?: Urgent & { editFlag?: string; lyData?: Requisition }
}
/** The form of a requisition for an emergency on a line: a new one, or the stored `item`. */
export function lyUrgentSqCtrl({ item: opened = {} }: Opening) {
  let requisition = opened.lyData?.id ? opened.lyData : {}
  let urgent: Urgent = opened
  /** The power lines to choose from. */
  let lineList: UrgentData['lineList']
  /** The stored materials. */
  let materials: MaterialLine[] | undefined
  const name = `lyUrgentSq_${opened.id ?? ''}`
  const fresh = () => ({
    warehouseAreaName: requisition.warehouseAreaName ?? '',
    lineId: urgent.lineId ?? '',
    reason: urgent.reason ?? '',
    lines: editable(materials),
  })
  const draft = recordDraft({ fresh, fields: () => [...fields, linesField('lines', form => form.lines)] })
  const state = loadOnce(async () => {
    const [storedLines, data] = await Promise.all([
      requisition.id ? findMaterialByrId(requisition.id) : undefined,
      urgentData(opened),
    ])
    // a stored requisition does not open without its lines and data: a save would wipe what has not come
    if (requisition.id && !storedLines) return false
    if (opened.id && !data) return false
    materials = storedLines
    requisition = data?.materialLyRequisition ?? requisition
    urgent = data?.materialUrgentRequisition ?? urgent
    lineList = data?.lineList
    draft.open(name)
  })
  const fields: Field<ReturnType<typeof fresh>>[] = [
    areaField(),
    {
      key: 'lineId',
      label: '线路',
      dict: async () => asList(lineList).map(line => ({ value: line.id, label: line.name })),
    },
    { key: 'reason', label: '应急事由', type: 'area', required: true },
  ]
  const area = () => draft.form.warehouseAreaName
  const { lineFields, checked } = withinStock(area)

  const tree = () => treeOf(area())
  const edit = materialLines(() => draft.form, 'lines', { tree })
  function add(material: TreeMaterial) {
    const { lines } = draft.form
    if (lines.some(line => line.mId === material.id)) void alert('提示', '该物资已添加')
    else edit.enter([...lines, newLine(material)])
  }
  const apply = applying(draft, {
    request() {
      const { warehouseAreaName, lineId, reason, lines } = draft.form
      const { id, materialCode } = requisition
      const record = { id, materialCode, dzStatus: dzStatus.urgent, warehouseAreaName }
      return saveLySq(record, lines, { id: urgent.id, lineId, reason })
    },
    /** Colleagues who have opened the form since may have been given the same number: a new one takes the next. */
    async prepare() {
      if (opened.id || opened.lyData?.id) return true
      const data = await urgentData(opened)
      if (!data) return void alert('提示', '未能获取申请单号，请重试！')
      requisition = data.materialLyRequisition ?? {}
      urgent = data.materialUrgentRequisition ?? {}
      return true
    },
    lookUp: opened.id ? repeatable : writtenAlike(() => ({ dzStatus: dzStatus.urgent })),
  })
  return {
    title: '应急调度申请',
    state,
    draft,
    fields,
    lineFields,
    edit: {
      ...edit,
      // materials are added one by one here
      pick: once(async () => {
        const groups = await loading(tree)
        const material = groups && (await pickMaterial(groups))
        if (material) add(material)
      }),
    },
    save: apply.by(async () => {
      await checked()
      if (passes([...gaps(fields, draft.form), ...lineChecks(draft.form.lines)], 'alert')) await apply()
    }),
  }
}
