import { context } from '@/core/context'
import { alert, loading } from '@/core/feedback'
import { http } from '@/core/http'
import { goto, gotoDetail } from '@/core/screens'
import {
  payloadOf,
  getMaterialId,
  getMaterialInfo,
  type Label,
  storeQuery,
  materialFacts,
  type MaterialRecord,
  pDateA,
  refuseLabel,
  scanLabel,
} from '@/domain/material/labels'
import { type CargoSpace, getCargoSpaceInfo } from './spaces'
import { listScreen } from '@/kit/list'

declare module '@/core/context' {
  interface Context {
    /** The items that the user has scanned, the latest first. */
    HisData?: MaterialRecord[]
  }
}

export const itemFacts = (item: MaterialRecord) =>
  [
    ...materialFacts(item),
    ['生产日期', pDateA(item)],
    ['设备编号', item.sdNo],
    ['子物资数量', Number(item.materialNum) > 1 ? item.materialNum : ''],
    ['子物资库存', Number(item.materialNum) > 1 && item.useFlag === '06' ? item.subKcNum : ''],
    ['备注', item.remark],
  ] as const

/** The item that bears a label; nothing when none does. */
export async function itemOf(codeId: string) {
  const id = await getMaterialId(codeId)
  return id ? getMaterialInfo({ id, mdId: codeId, 'updateBy.id': context.user.id }) : undefined
}
/**
 * Puts an item on top of the history, where it stands once. `mcrId` is its former binding, if it has got a new label.
 */
export function addToHistory(item: MaterialRecord, mcrId = item.mcrId) {
  context.HisData = [item, ...(context.HisData ?? []).filter(known => known.mcrId !== mcrId)]
}

/** Opens an item as the server has it now. */
async function openItem(id: string, mcrId?: string, qrCodeName?: string) {
  const item = await loading(() => getMaterialInfo({ id, mcrId }))
  if (item) gotoDetail('materialInfo', { ...item, qrCodeName })
  else void alert('无物资信息', '请联系管理员')
}

async function recognise(label: Label) {
  const record = await itemOf(label.id)
  if (record) {
    const item = { ...record, qrCodeName: label.number }
    addToHistory(item)
    return gotoDetail('materialInfo', item)
  }
  const space = await getCargoSpaceInfo({ qrCode: label.id })
  if (space) gotoDetail('cargoInfo', space)
  else refuseLabel('您扫描的二维码无法识别')
}
async function scan() {
  const label = await scanLabel()
  if (label) await loading(() => recognise(label))
}

export const scanInfoCtrl = () =>
  listScreen<MaterialRecord>({
    title: '扫码识别',
    pages: async () => context.HisData ?? [],
    empty: '扫描物资或货位上的二维码',
    row: row => ({ title: row.materialName, lines: [row.specification, row.qrCodeName] }),
    open: row => openItem(row.id, row.mcrId, row.qrCodeName),
    buttons: () => [
      { label: '按编号查询', look: 'minor', run: () => goto('materialInfo') },
      { label: '扫码', look: 'main', icon: 'scan', run: scan },
    ],
  })

interface StoredItem {
  material: MaterialRecord
  mCId: string
  /** The number of its label. */
  dName?: string
}
export const cargoInfoCtrl = ({ item }: { item: CargoSpace }) =>
  listScreen<StoredItem>({
    title: '货位信息',
    pages: async () => payloadOf(await http<StoredItem[]>(storeQuery('/Material/getMaterialInfo', { csId: item.id }))),
    row: ({ material, dName }) => ({ title: material.materialName, right: dName, lines: [material.specification] }),
    open: ({ material, mCId, dName }) => openItem(material.id, mCId, dName),
  })
