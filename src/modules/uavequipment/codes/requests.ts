import { alert } from '@/core/feedback'
import type { Rows } from '@/kit/list'
import { askStore } from '../common/service'

/** A storage location as the service answers it. */
export interface Area {
  id?: string
  warehouseName?: string
  shelveName?: string
  areaName?: string
  length?: string
  width?: string
  height?: string
  columnNo?: string
  rowNo?: string
  remark?: string
}
/** What a code stands for: `material` is the device, and `area` the storage location that it is bound to. */
export interface CodeRecord {
  tdCode?: string
  serialNo?: string
  material?: { modelName?: string; typeName?: string; pMethod?: string; serialNo?: string }
  area?: Omit<Area, 'id' | 'remark'> & { remarks?: string }
}

/** What the user is told of a code that is not free, by its status. */
const notFree: Record<string, [title: string, text: string] | undefined> = {
  '01': ['二维码被绑定', '该二维码已绑定设备'],
  '02': ['二维码被绑定', '该二维码已绑定货位'],
  '2': ['二维码无效', '该二维码不存在'],
}
/** What a code is bound to now, for a binding whose answer got lost. */
export async function boundTo(id: string): Promise<Rows<CodeRecord>> {
  const { status, t } = await askStore<CodeRecord>('getUavTwoDcode', { id }, { quiet: true })
  if (String(status) === '0') return { rows: [] }
  const isBound = ['01', '02'].includes(String(status))
  // any other answer leaves it open: the user is asked
  return t && isBound ? { rows: [t] } : { refused: '' }
}

/** Asks what a code stands for. The status "0" means that it is free; the user is told of a status in `notFree`. */
export async function lookUpCode(id: string) {
  const { status, t } = await askStore<CodeRecord>('getUavTwoDcode', { id })
  const refusal = notFree[String(status)]
  if (refusal) void alert(...refusal)
  return { status: String(status), code: t ?? {} }
}
