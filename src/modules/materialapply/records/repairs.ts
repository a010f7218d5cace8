import { context } from '@/core/context'
import { alert, loading } from '@/core/feedback'
import { http, ok } from '@/core/http'
import { asList } from '@/core/locals'
import { goto } from '@/core/screens'
import { materialPage, systemError } from '@/domain/material/answers'
import { commaList, found, refuseLabel, scanLabel } from '@/domain/material/labels'
import { type ListScreen, listScreen } from '@/kit/list/listScreen'
import type { Actions, RowLook } from '@/kit/list/listTable'
import { listed, searchByTab, searchIn } from '../applications/papers'

declare module '@/core/context' {
  interface Context {
    /** The tab of the repair records. */
    wxjlTab?: string
  }
}
/** An item that is out for repair; once that is registered, also who did what. */
export interface Repair {
  id: string
  materialName?: string
  materTypeName?: string
  brand?: string
  bpbjModel?: string
  mdName?: string
  muserName?: string
  mcontent?: string
  mFlag?: string
  remark?: string
}
export const repairFacts = (one: Partial<Repair>) =>
  [
    ['物资名称', one.materialName],
    ['二维码编号', one.mdName],
    ['物资类型', one.materTypeName],
    ['品牌', one.brand],
    ['规格型号', one.bpbjModel],
    ['维修人', one.muserName],
    ['维修内容', one.mcontent],
    ['备注', one.remark],
  ] as const
/** The repair that waits to be registered for the item whose label the user scans. */
export async function scanRepair() {
  const label = await scanLabel()
  if (!label) return
  const answer = await loading(() => http<Repair[]>(listed('findWxWdjList')))
  // a server that fails does not say that none waits
  if (ok(answer, '-1')) return refuseLabel(systemError)
  return asList(found(answer)).find(one => one.mdName === label.number) ?? refuseLabel('该物资没有待登记的维修')
}
/** Those that the user has registered. */
export const registeredRepairs = () => listed('getWzWxJl', { mUser: context.user.id })
const look = (one: Repair): RowLook => ({
  title: one.materialName,
  right: one.muserName,
  lines: [[one.bpbjModel, one.mdName].filter(Boolean).join(' · '), one.mcontent && `维修内容：${one.mcontent}`],
})

const registered = searchIn<Repair>(['muserName', 'materialName'], ['mcontent', 'mFlag'])
const unregistered = searchIn<Repair>(['materialName'], ['mdName', 'materTypeName', 'brand', 'bpbjModel'])
export function WxjlCtrl() {
  const screen: ListScreen<Repair> = listScreen<Repair>({
    title: '维修记录',
    get empty() {
      return screen.tab === 'wdj' ? '送修的物资会出现在这里，修好后在此登记' : '您登记过的维修会出现在这里'
    },
    tabs: {
      kept: 'wxjlTab',
      first: 'wdj',
      swipes: true,
      items: [
        { code: 'ydj', label: '已登记' },
        { code: 'wdj', label: '未登记' },
      ],
    },
    pages: ({ pageNo, tab }) => materialPage(pageNo, tab === 'wdj' ? listed('findWxWdjList') : registeredRepairs()),
    search: searchByTab({ ydj: registered, wdj: unregistered }),
    row: look,
    open: (item, tab) => goto(tab === 'wdj' ? 'wxjltj' : 'wxjlDetail', { item }),
    actions: (item, tab) => [tab === 'wdj' && { label: '登记', look: 'main', run: () => goto('wxjltj', { item }) }],
    buttons: () => [{ label: '新增登记', look: 'minor', icon: 'plus', run: () => goto('wxjltj') }],
    renewsOnReturn: true,
  })
  return screen
}

const gotoRk = (wzwxrkList: Repair[]) =>
  goto('wuziruku', { ids: commaList(wzwxrkList.map(one => one.id)), sqdType: '01', rkType: '05', wzwxrkList })
export function WxrkCtrl() {
  const screen = listScreen<Repair>({
    title: '维修入库列表',
    empty: '维修完成的物资会出现在这里',
    pages: ({ pageNo }) => materialPage(pageNo, listed('getWxrkJl', undefined, 5000)),
    search: searchIn<Repair>(['brand', 'materialName'], ['mdName', 'bpbjModel', 'remark']),
    row: look,
    actions: one => [{ label: '入库', run: () => gotoRk([one]) }],
    ticks: {
      key: one => one.id,
      hiddenToo: true,
      actions: (chosen): Actions => [
        screen.list.rows.length > 0 && { label: '批量入库', look: 'main', run: () => gotoRk(chosen) },
      ],
      none: () => alert('温馨提示', '请先选择要入库的物资!'),
    },
    renewsOnReturn: true,
  })
  return screen
}
