import { decodedTwice } from '@/core/decodedTwice'
import type { DictItem } from '@/core/dicts'
import { http, httpBare, type Params } from '@/core/http'
import type { Stored } from '@/core/refusals'
import { allPages, counted, earlierThan, type Rows, serverPage, whileFull } from '@/kit/list'
import { type AssumedReviewRecord, cloudList, cloudSave } from '../assumed'
import { type OfEdition, onCloud, type Order } from './order'

const main = '/uavPlanWorkTicketwh'
const cloud = '/plantask/app/uavPlanWorkTicketwh'
const tree = '/base/app/treeData'

export interface Named {
  id: string
  name: string
}
export interface Person {
  id: string
  empName: string
}
export interface MonthTower {
  towerId: string
  towerName: string
}

/** Each request has a path on the main server and one on the cloud. */
export function orderRequests(edition: OfEdition) {
  const at = (mainPath: string, cloudPath: string) =>
    onCloud(edition) ? ({ server: 'cloud', url: cloudPath } as const) : { url: mainPath }
  async function rows<R>(mainPath: string, cloudPath: string, params: Params) {
    const { t } = await http<R[]>({ method: 'get', ...at(mainPath, cloudPath), params })
    return Array.isArray(t) ? t : undefined
  }
  return {
    /** Look-ups need `mustList`, as `serverPage` says. */
    list: (status: string, pageNo: number, { mustList = false } = {}) =>
      serverPage<Order>(pageNo, {
        method: 'get',
        ...at(`${main}/findgzrwdList`, cloudList),
        params: { appcxty: status },
        success: null,
        mustList,
        paging: whileFull(10, { names: ['currentPage'] }),
      }),
    order: (id: string, status: string) =>
      rows<Order>(`${main}/findgzrwdbyId`, `${cloud}/findgzrwdbyId`, { id, status }),
    reviews: (id: string, status: string) =>
      rows<AssumedReviewRecord>(`${main}/findapprwdshjlId`, `${cloud}/findAuditList`, { id, status }),

    companies: () => rows<Named>('/acceptancePlan/getOffice', `${tree}/getOffice`, { type: '1' }),
    teams: (ticketStation: string) =>
      rows<{ gsid: string; gsmc: string }>(`${main}/getgs`, `${tree}/getgs`, { ticketStation }),
    scopes: (ywdw: string) =>
      rows<{ lineId: string; lineName: string }>(`${main}/getgzfw`, `${tree}/getgzfw`, { ywdw }),
    dictionary: (dictType: string) =>
      rows<DictItem>('/olvuLineResistance/getDictByType', `${tree}/getDictByType`, { dictType }),
    loadEmps: (pageNo: number, search: string) =>
      serverPage<Person>(pageNo, {
        method: 'post',
        ...at('/acceptancePlan/getEmpList', `${tree}/getEmpList`),
        params: decodedTwice({ userName: search }),
        success: '1',
        paging: counted(12),
      }),
    loadwrjxhs: (pageNo: number, search: string) =>
      serverPage<Named>(pageNo, {
        method: 'post',
        ...at(`${main}/getwrjxh`, `${tree}/getwrjxh`),
        params: decodedTwice({ xlName: search }),
        // the first page may come without a status, and the cloud never sends one
        success: pageNo === 1 || onCloud(edition) ? null : '1',
        paging: counted(12),
      }),
    newOrder: (params: Params): Stored => ({
      method: 'post',
      ...at(`${main}/save`, cloudSave),
      params,
      success: onCloud(edition) ? null : '1',
      refused: '保存失败，请重新提交！',
    }),

    signSave: (json: object) =>
      http<string>({
        method: 'post',
        ...at('/flowSign/signSave', `${cloud}/signSave`),
        json,
        timeout: 60_000,
        quiet: true,
      }),
    /** Returns "1" when the order has ended. */
    end: (params: Params) => httpBare({ method: 'get', ...at(`${main}/appgzrwdzj`, `${cloud}/appgzrwdzj`), params }),
  }
}
export type OrderRequests = ReturnType<typeof orderRequests>
/** The orders of these statuses that were made on that day or later. */
export async function ordersSince(server: OrderRequests, day: string, statuses: string[]): Promise<Rows<Order>> {
  const isEarlier = earlierThan(day, ({ createDate }: Order) => createDate)
  const orders: Order[] = []
  for (const status of statuses) {
    const page = await allPages(pageNo => server.list(status, pageNo, { mustList: true }), isEarlier)
    if ('refused' in page) return page
    orders.push(...page.rows)
  }
  return { rows: orders }
}

export const monthTowers = (order: Order, pageNo: number, search: string) =>
  serverPage<MonthTower>(pageNo, {
    method: 'get',
    server: 'cloud',
    url: `${cloud}/getMonthTowerForWorkTask`,
    params: { monthId: order.monthPlanId, workTaskId: order.id, ...(search && decodedTwice({ userName: search })) },
    success: '1',
    paging: counted(12),
  })
export const changeWorkTask = (params: Params): Stored => ({
  method: 'post',
  server: 'cloud',
  url: `${cloud}/changeWorkTask`,
  params,
  success: '1',
  refused: '变更失败，请重新提交！',
})
