import { toast } from '@/core/feedback'
import { pickOne } from '@/kit/pick/pickRows'
import type { ModelRecord } from './groups'
import { listOf, waiting } from './service'

/** Equipment that is issued together: for example a drone with its batteries. */
interface EquipmentSet {
  typeId: string
  typeName?: string
  packageName?: string
  modelList?: ModelRecord[]
}
/** Lets the user choose a set. Returns its models, each with the set's type. */
export async function choseCtMat() {
  const rows = await waiting(() => listOf<EquipmentSet>('getModeCtMat'))
  const set = await pickOne({
    title: '选择成套设备',
    rows,
    label: ({ packageName }) => packageName ?? '',
    note: ({ modelList }) => modelList?.map(model => model.materialName).join('、'),
    empty: '暂无成套设备',
  })
  if (set && !set.modelList?.length) toast('该成套设备没有内容', 'bottom')
  return set?.modelList?.map(model => ({ ...model, typeName: set.typeName }))
}
