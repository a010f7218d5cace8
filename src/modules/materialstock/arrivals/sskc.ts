import { reactive, shallowRef } from 'vue'
import { alert, loading, once } from '@/core/feedback'
import { http } from '@/core/http'
import { asList } from '@/core/locals'
import { payloadOf, type MaterialRecord } from '@/domain/material/labels'
import type { TreeMaterial } from '@/domain/material/tree'
import type { Field } from '@/kit/form'
import { materialField } from './recordField'
import { post } from './requests'

interface Query {
  sdNo?: string
  material?: TreeMaterial
  /** The number of a label. */
  dName?: string
}
interface StockRow {
  material?: Partial<MaterialRecord>
  dName?: string
  csName?: string
  sMNum?: number | string
}

/** A search for what lies in store now. */
export function sskcCtrl() {
  const query = reactive<Query>({})
  const fields = (): Field<Query>[] => [
    materialField('material', query.material),
    { key: 'sdNo', label: '设备编号' },
    { key: 'dName', label: '二维码编号' },
  ]
  /** Empty until the first search. */
  const rows = shallowRef<StockRow[]>()
  return {
    query,
    fields,
    rows,
    look: ({ material = {}, dName, csName, sMNum }: StockRow) => ({
      title: material.materialName,
      right: sMNum === undefined ? undefined : `库存 ${sMNum}`,
      lines: [
        material.specification && `规格型号：${material.specification}`,
        csName && `货位：${csName}`,
        dName && `二维码：${dName}`,
        material.sdNo && `设备编号：${material.sdNo}`,
      ],
    }),
    reset: () => void Object.assign(query, { sdNo: undefined, material: undefined, dName: undefined }),
    inventorysearch: once(async () => {
      const { sdNo, dName, material } = query
      // a keyboard puts a space after a word that it proposes: the store would find nothing
      const params = { 'material.sdNo': sdNo?.trim() || undefined, wzId: material?.id, dName: dName?.trim() }
      const stock = payloadOf(await loading(() => http<StockRow[]>(post('/Material/findInventoryList', params))))
      rows.value = asList(stock)
      if (!stock) void alert('提示', '无查询结果')
    }),
  }
}
