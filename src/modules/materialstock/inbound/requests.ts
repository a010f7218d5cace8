import { context } from '@/core/context'
import { http, httpBare, type Params } from '@/core/http'
import { asList } from '@/core/locals'
import { storePage } from '@/domain/material/answers'
import { applicationLines } from '@/domain/material/applicationLines'
import { payloadOf, storeQuery, type MaterialRecord } from '@/domain/material/labels'
import { allPages, counted } from '@/kit/list'
import { unlessLost, unrefused } from '@/kit/load'

/** A purchase receipt application. */
export interface Receipt {
  id: string
  mCode?: string
  applyTime?: string | number
  remark?: string
  cgLeaderName?: string
  /** The name of its state. */
  rootName?: string
  /** Added by the list when it opens the form. */
  ckFlag?: 1
}
/** The states of receipts whose materials are not all in store. The server wants them in quotes. */
export const waiting = "'01','02'"
export const receiptPage = (pageNo: number, pFlag: string, conditions?: Params) =>
  storePage<Receipt>(pageNo, {
    method: 'post',
    url: '/MeterialCKrecord/getCgrkList',
    params: { userId: context.user.id, pFlag, ...conditions },
    timeout: pageNo === 1 ? 5000 : 15_000,
    paging: counted(5),
  })
/** A line of a purchase receipt: `rNum` were applied for, `pNum` are in store. */
export interface ReceiptLine {
  mId: string
  rId: string
  rNum?: number | string
  pNum?: number | string
  typeName?: string
  materialName?: string
  specification?: string
  materialDw?: string
  materialInfo?: Partial<MaterialRecord>
}
export const remaining = ({ rNum, pNum }: ReceiptLine) => Number(rNum ?? 0) - Number(pNum ?? 0)
export const receiptLines = (rId: string, pageNo: number) => applicationLines<ReceiptLine>('in', rId, pageNo)
/**
 * How much of a line is still to come in: a colleague may have taken in some of it since it was opened. Nothing where the
 * server does not say. Several lines may name the same material: `left` is what the largest of them lacks, `all` what each
 * does.
 */
export async function remainingNow({ rId, mId }: ReceiptLine) {
  const lines = await unlessLost(allPages(pageNo => receiptLines(rId, pageNo)))
  const all = lines?.rows?.filter(line => line.mId === mId).map(remaining) ?? []
  return all.length ? { left: Math.max(...all), all: all.join() } : undefined
}
export const tooMany = (left: number) => `物资数量应小于待入库数量：${left}`

/** An item as the server lists it for an inbound. Without `mdId` it has no label. */
export interface InboundItem extends MaterialRecord {
  materialType?: string
  mdId?: string
  mdName?: string
  /** "true" when it has sub-materials. */
  isSub?: string | boolean
  /** The id of the application that it belongs to. */
  sid?: string
}
/** One item of an inbound, and where it goes. */
export interface InboundRow extends InboundItem {
  /** An id made here, as a row without a label has none. */
  key: string
  /** The outbound (`ckId`) that it was coming back from when it was added. */
  backFrom?: string
  /** The cargo space of its last inbound, when it was added: empty where the store named none. */
  layIn?: string
  /** The user has chosen its cargo space. */
  placed?: boolean
  huoweiId?: string
  huoweiName?: string
  kuquId?: string
  kuquName?: string
  /** "01" damaged, "02" not. */
  isDamaged: string
  isDamagedRemark?: string
  /** The specification as it was found. */
  sjSpecification?: string
  /** Of sub-materials that come back: who has them in use. */
  zyList?: unknown[]
  /** Its label was free when it was scanned: only the save binds it. */
  newLabel?: boolean
  /** The `rkType` with which the store has been told that its item has come in. */
  bound?: string
  /** Ticked. */
  state: boolean
}
export const hasSubs = ({ isSub }: InboundItem) => String(isSub) === 'true'

/** The ids of applications that are joined by commas. */
export const idsIn = (sqdId = '') => sqdId.split(',').filter(Boolean).sort()
/** The name of the draft of an inbound. */
export const inboundDraft = (rkType = '', sqdId?: string, line?: ReceiptLine) =>
  [`wuziruku_${rkType}_${idsIn(sqdId)}`, line?.rId, line?.mId].join('_')

/** What the store knows of an item's place. */
interface InboundInfo {
  csId?: string
  csName?: string
  sdNo?: string
  mAreaId?: string
  mArea?: string
}

/** Asks for the item with a label, or for an item of a material. */
export const materidalRkList = (params: { mdId: string } | { id: string }, { quiet = false } = {}) =>
  http<InboundItem[] | undefined>({ ...storeQuery('/Material/materidalRkList', params), quiet })
/** Whether an item was signed for. An inbound asks this first, and goes on whatever the answer. */
export const getMaterialInfoQS = (mCId?: string) => http(storeQuery('/Material/getMaterialInfoQS', { mCId }))
export const getMaterialInfoRK = async (mCId?: string) =>
  payloadOf(await http<InboundInfo>(storeQuery('/Material/getMaterialInfoRK', { mCId })))
export const getZyList = (cId: string) => http<unknown[] | undefined>(storeQuery('/Material/getZyList', { cId }))
export const findGysList = async () =>
  asList(await unrefused<{ id: string; name: string }[]>(storeQuery('/Material/findGysList')))

/** An item of an application for inspection, as it stands today. */
interface Inspected {
  /** The binding of its label; each request has its own name for it. */
  mcId?: string
  mcid?: string
  mdName?: string
  materialName?: string
  /** "06": it is in store. */
  useFlag?: string
}
/** The items of these applications for inspection that are not back in store; none where the server does not list them. */
export async function stillInspected(sqdId: string) {
  const ids = sqdId.split(',').filter(Boolean)
  const answers = await Promise.all(
    ids.map(sId => http<Inspected[] | undefined>(storeQuery('/Material/getWzJcBysIdList', { sId }))),
  )
  return answers.flatMap(answer => asList(payloadOf(answer))).filter(({ useFlag }) => useFlag !== '06')
}

/** Binds a free label to a new item of a material. */
export async function saveQrCodeRelation(mId: string, cId: string) {
  const { id } = context.user
  const params = { mId, cId, remark: '', sdNo: '', 'updateBy.id': id, 'createBy.id': id, subNum: '1' }
  // a browser may keep the answer to a GET
  const headers = { 'Cache-Control': 'no-cache' }
  return !!payloadOf(await http({ ...storeQuery('/Material/saveQrCodeRelation', params), headers }))
}

/** The movement that an item's binding records, by the type of the inbound. */
const flowStates: Record<string, string | undefined> = { '01': '010', '05': '030', '06': '040' }
export function saveCodeRelation({ id, mdId }: InboundRow, rkType: string, quiet: boolean) {
  const params = { mId: id, cId: mdId, mFlag: flowStates[rkType] ?? '', dFlag: 1 }
  return httpBare({ ...storeQuery('/Material/saveCodeRelation', params), quiet })
}

/** An item whose sub-materials are counted; `sMNum` of them are in store. */
export interface SubMaterial {
  material?: Partial<MaterialRecord>
  mName?: string
  mCId?: string
  sMNum?: number | string
  csName?: string
}
export const getSubMaterialInfo = async (params: Params, { quiet = false } = {}) =>
  payloadOf(await http<SubMaterial>({ ...storeQuery('/Material/getSubMaterialInfo', params), quiet }))
