import { ref } from 'vue'
import { goHome, goto } from '@/core/screens'
import { asList } from '@/core/locals'
import { spokenTime } from '@/kit/dates/format'
import { listScreen, type RowLook } from '@/kit/list'
import { loadOnce } from '@/kit/load'
import { type Kind, kindOf } from '../common/assumed'
import { byKind } from '../common/byKind'
import { listOf, recordOf } from '../common/service'
import type { StoredItem, StoreInRecord, StoreInRow } from './assumed'

const kinds = {
  device: { name: '设备入库', state: 'sbRkDetail', operation: 'getSbRkDetail' },
  consumable: { name: '耗材入库', state: 'hcRkDetail', operation: 'getHcDetail' },
} as const

/** What has been stored in, and the way to store in more. */
export const rkManageCtrl = () =>
  listScreen<StoreInRow>({
    title: '入库管理',
    // the request has no body, but has to name the type of one
    pages: () => listOf<StoreInRow>('getRkMaterial', undefined, 'application/json'),
    row: row => ({
      title: row.warehouseName || '入库单',
      right: kinds[kindOf(row)!]?.name,
      lines: [row.operators, spokenTime(row.rkDate)],
    }),
    open: row => byKind(row, kind => goto(kinds[kind].state, { rkId: row.id })),
    back: goHome,
    buttons: () => [
      { label: '耗材入库', icon: 'plus', run: () => goto('hcRuku') },
      { label: '设备入库', icon: 'plus', look: 'main', run: () => goto('shebruku') },
    ],
  })

export interface StoredParams {
  kind: Kind
  rkId: string
}
export function storedCtrl({ kind, rkId }: StoredParams) {
  const record = ref<StoreInRecord>({})
  const state = loadOnce(async () => {
    const loaded = await recordOf<StoreInRecord>(kinds[kind].operation, { id: rkId })
    if (!loaded) return false
    record.value = loaded
  })
  const look = (item: StoredItem): RowLook =>
    kind === 'device'
      ? { title: item.modelName ?? item.materialName, right: item.name, lines: [item.serialNo ?? item.tdCode] }
      : { title: item.materialName, right: `${item.materialNum ?? '—'} 件`, lines: [item.typeName] }
  return {
    title: `${kinds[kind].name}详情`,
    state,
    record,
    look,
    items: () => asList(record.value[kind === 'device' ? 'rkDetList' : 'rkMDetList']),
  }
}
