import { context } from '@/core/context'
import type { Params } from '@/core/http'
import { materialRows, storePage } from '@/domain/material/answers'
import { storeQuery, type MaterialRecord } from '@/domain/material/labels'
import { spokenTime } from '@/kit/dates/format'
import { changeRows, type Paging, type RowLook, type Rows } from '@/kit/list'

export interface HeldMaterial extends MaterialRecord {
  bpbjModel?: string
  /** 1 when it can be passed on. */
  mcdFlag?: number | string
  /** The number of its label. */
  mdName?: string
  haveSub?: number | string
  sMNum?: number | string
}
/** Where a material was used. */
export interface Usage {
  useLine?: string
  useLineName?: string
  useTower?: string
  useTowerName?: string
  remark?: string
}
/** One person's holding of one material, present or past. */
export interface Holding extends Usage {
  id: string
  /** The outbound by which it left the store. */
  ckId: string
  cUser?: string
  cUserName?: string
  /** Empty while the holding lasts. */
  endUseTime?: string
  /** The holder's roles, in one text. */
  enname?: string
  haveSub?: number | string
  subDetail?: { id: string; sMNum: number | string }
  materialInfo?: HeldMaterial
  rootName?: string
  pDate?: string
}
/** A requisition that the store has issued. */
export interface Issued {
  id: string
  materialCode?: string
  rootName?: string
  applyTime?: string
  signStatus?: string
}
export const signStatus = { signed: '01', waiting: '02' }

const holdingsRequest = (params: Params) => storeQuery('/Material/materidalLzYqsList', params)
/** Holdings of anybody, by conditions, for look-ups: a refusal is told apart from an empty list. */
export const listedHoldings = (params: Params) => materialRows<Holding>(holdingsRequest(params))
/** The same for what is only shown: if the server refuses, there are none. */
export async function holdings(params: Params) {
  return (await listedHoldings(params)).rows ?? []
}
/** The condition for what the user holds now. */
export const mine = () => ({ isBegin: '1', cUser: context.user.id })
/** One page of what the user holds; without `paging` all of it. */
export const heldPage = (pageNo: number, params?: Params, paging?: Paging) =>
  storePage<Holding>(pageNo, { ...holdingsRequest({ ...mine(), ...params }), paging })

/** The requisitions that the store has issued to the user: all, or those with one `signStatus`. */
export async function issuedPage(status?: string, quiet = false) {
  const page = await storePage<Issued>(1, {
    method: 'post',
    url: '/Material/getMaterialLyRequisitionList',
    params: { applicant: context.user.id, provideStatus: '03' },
    timeout: 5000,
    quiet,
  })
  return changeRows(page, rows => rows.filter(row => !status || row.signStatus === status))
}
/** Passes a holding on to the person with the id `cUser`. */
export const transferRequest = ({ id, ckId }: Pick<Holding, 'id' | 'ckId'>, cUser: string, twoCodeId?: string) =>
  storeQuery('/Material/saveMateridalLzYqs', { id, ckId, cUser, twoCodeId })

export const isSub = (holding: Holding) => Number(holding.haveSub) === 1
export const quantityOf = (holding: Holding) => (isSub(holding) ? holding.subDetail?.sMNum : '1')
export const anyContains = (members: (string | undefined)[], text: string) =>
  members.some(member => member?.includes(text))

/** Whether the user holds this now. */
export const isOwn = ({ cUser, endUseTime }: Holding) => cUser === context.user.id && !endUseTime
/** Whether a colleague holds this now. */
export const isTheirs = ({ cUser, endUseTime }: Holding) => cUser !== context.user.id && !endUseTime
/** Asks who has held what left the store by this outbound. */
export const transferRecords = ({ mcrId, ckId }: Pick<HeldMaterial, 'mcrId' | 'ckId'>) =>
  storeQuery('/Material/findLzList', { mcrId, ckId })

/** A holding, as a look-up after a lost answer finds it again. */
type Ended = Pick<Holding, 'id' | 'ckId'> & Pick<HeldMaterial, 'mcrId'>
/**
 * For a save that ends the user's holding, and got no answer. That he no longer holds the material is not enough: a
 * colleague may have taken it over by its label. Unless the transfer records show the save, the user is asked.
 */
async function ended(holding: Ended, isShown: (records: Holding[]) => boolean): Promise<Rows<string>> {
  const held = await listedHoldings(mine())
  if ('refused' in held) return held
  if (held.rows.some(({ id }) => id === holding.id)) return { rows: [] }
  const records = await materialRows<Holding>(transferRecords(holding))
  return records.rows && isShown(records.rows) ? { rows: [holding.id] } : { refused: '' }
}
/** Whether the holding went to the person with the id `receiver`. */
export const passedTo = ({ receiver, ...holding }: Ended & { receiver: string }) =>
  ended(holding, records => records.some(({ cUser }) => cUser === receiver))
/** Whether the holding has ended without a new holder. Another part of the same box is told apart by its `quantity`. */
export const usedUp = ({ quantity, ...holding }: Ended & { quantity?: number | string }) =>
  ended(holding, records => !records.some(one => isTheirs(one) && String(quantityOf(one)) === String(quantity ?? 1)))

export function holdingLook(holding: Holding): RowLook {
  const { materialName, typeName, bpbjModel, brand, mdName } = holding.materialInfo ?? ({} as Partial<HeldMaterial>)
  const quantity = quantityOf(holding)
  return {
    title: materialName,
    right: [isSub(holding) && '子物资', quantity !== undefined && `× ${quantity}`].filter(Boolean).join(' '),
    lines: [[typeName, bpbjModel, brand].filter(Boolean).join(' · '), mdName && `编码：${mdName}`, holding.rootName],
  }
}
export const issuedLook = (row: Issued): RowLook => ({
  title: row.rootName || row.materialCode,
  ...(row.signStatus === signStatus.waiting ? { right: '待签收', tone: 'warn' } : { right: '已签收', tone: 'good' }),
  lines: [
    row.applyTime && `申请日期：${spokenTime(row.applyTime)}`,
    row.rootName && row.materialCode && `单号：${row.materialCode}`,
  ],
})
