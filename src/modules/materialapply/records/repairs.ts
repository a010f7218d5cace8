import { context } from '@/core/context'
import { alert, loading } from '@/core/feedback'
import { http, ok } from '@/core/http'
import { asList } from '@/core/locals'
import { goto } from '@/core/screens'
import { materialPage, systemError } from '@/domain/material/answers'
import { commaList, payloadOf, refuseLabel, scanLabel } from '@/domain/material/labels'
import { type Actions, listScreen, type ListScreen, type RowLook } from '@/kit/list'
import { listRequest } from '../applications/requests'
import { searchByTab, searchIn } from '../applications/searches'

/** An item that is out for repair. Once the repair is registered, it also says who has done what. */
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
export const repairFacts = (repair: Partial<Repair>) =>
  [
    ['物资名称', repair.materialName],
    ['二维码编号', repair.mdName],
    ['物资类型', repair.materTypeName],
    ['品牌', repair.brand],
    ['规格型号', repair.bpbjModel],
    ['维修人', repair.muserName],
    ['维修内容', repair.mcontent],
    ['备注', repair.remark],
  ] as const
/** The repairs that wait to be registered, by whomever. */
export const unregisteredRepairs = () => listRequest('findWxWdjList')
/** The repair that waits to be registered for the item whose label the user scans. */
export async function scanRepair() {
  const label = await scanLabel()
  if (!label) return
  const answer = await loading(() => http<Repair[]>(unregisteredRepairs()))
  // after a failure of the server nobody knows whether a repair waits
  if (ok(answer, '-1')) return refuseLabel(systemError)
  return (
    asList(payloadOf(answer)).find(repair => repair.mdName === label.number) ?? refuseLabel('该物资没有待登记的维修')
  )
}
/** The repairs that the user has registered. */
export const registeredRepairs = () => listRequest('getWzWxJl', { mUser: context.user.id })
const look = (repair: Repair): RowLook => ({
  title: repair.materialName,
  right: repair.muserName,
  lines: [
    [repair.bpbjModel, repair.mdName].filter(Boolean).join(' · '),
    repair.mcontent && `维修内容：${repair.mcontent}`,
  ],
})

const registered = searchIn<Repair>({ asTyped: ['muserName', 'materialName'], anyCase: ['mcontent', 'mFlag'] })
const unregistered = searchIn<Repair>({
  asTyped: ['materialName'],
  anyCase: ['mdName', 'materTypeName', 'brand', 'bpbjModel'],
})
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
    pages: ({ pageNo, tab }) => materialPage(pageNo, tab === 'wdj' ? unregisteredRepairs() : registeredRepairs()),
    search: searchByTab({ ydj: registered, wdj: unregistered }),
    row: look,
    open: (item, tab) => goto(tab === 'wdj' ? 'wxjltj' : 'wxjlDetail', { item }),
    actions: (item, tab) => [tab === 'wdj' && { label: '登记', look: 'main', run: () => goto('wxjltj', { item }) }],
    buttons: () => [{ label: '新增登记', look: 'minor', icon: 'plus', run: () => goto('wxjltj') }],
  })
  return screen
}

/** Repaired items go back into store: `sqdType` "01" and `rkType` "05" say that they come from a repair. */
const gotoRk = (wzwxrkList: Repair[]) =>
  goto('wuziruku', { ids: commaList(wzwxrkList.map(repair => repair.id)), sqdType: '01', rkType: '05', wzwxrkList })
export function wxrkCtrl() {
  const screen = listScreen<Repair>({
    title: '维修入库列表',
    empty: '维修完成的物资会出现在这里',
    pages: ({ pageNo }) => materialPage(pageNo, { ...listRequest('getWxrkJl'), timeout: 5000 }),
    search: searchIn<Repair>({ asTyped: ['brand', 'materialName'], anyCase: ['mdName', 'bpbjModel', 'remark'] }),
    row: look,
    actions: repair => [{ label: '入库', run: () => gotoRk([repair]) }],
    ticks: {
      key: repair => repair.id,
      hiddenToo: true, // a search does not untick what it hides
      actions: (chosen): Actions => [
        screen.list.rows.length > 0 && { label: '批量入库', look: 'main', run: () => gotoRk(chosen) },
      ],
      none: () => alert('温馨提示', '请先选择要入库的物资!'),
    },
  })
  return screen
}
