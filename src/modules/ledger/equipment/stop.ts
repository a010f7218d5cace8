import { alert, choose, confirm, once } from '@/core/feedback'
import { byId, saving } from '@/kit/saving'
import { allPages, changeRows, type Rows, rowsWith } from '@/kit/list'
import { ledgerChanges } from '../applications/flow'
import { askCovered, outcomeOf } from '../askCovered'
import { ledgerPage } from '../ledgerPage'
import type { BaseChange } from './baseChangeList'

/** A record that is in service. */
interface Running {
  id: string
  lineId?: string
}
interface Stoppable {
  /** How people call the kind. */
  label: string
  /** The code under which the kind is stopped: "01" conductors ... "08" towers. */
  code: string
  /** The kind's request that prepares an application; a kind without one is stopped at once. */
  checkUpdate?: string
  /** Loads the list anew once a record is stopped, however late that turns out. */
  stopped: () => unknown
}

/** The stops and replacements of a record since `beginChangeDate`, without those that were taken back. */
async function stopsOf({ id, lineId }: Running, beginChangeDate: string): Promise<Rows<BaseChange>> {
  const asked = (pageNo: number) => ({ pageNo, tab: '', text: '', conditions: { beginChangeDate } })
  const changes = await allPages(pageNo =>
    ledgerPage<BaseChange>('/baseChange/listForBaseChange', asked(pageNo), { lineId }),
  )
  const stops = rowsWith(changes, { beforeSb: id })
  return changeRows(stops, rows => rows.filter(({ changeStateStr }) => !changeStateStr?.includes('撤')))
}
/**
 * Returns the function with which a ledger list takes a record out of service: at once, or by application; the
 * equipment owner of the line may choose. It returns true when that has been applied for.
 */
export function stopping({ label, code, checkUpdate, stopped }: Stoppable) {
  const changes = ledgerChanges()
  const stop = saving({
    wait: '',
    keptAs: `stopped_${code}`,
    about: ({ id }) => id,
    async send({ id: ids }: Running) {
      const params = { ids, type: code }
      return outcomeOf(await askCovered('提交中...', { method: 'get', url: '/baseChange/tingYun', params }))
    },
    lookUp: byId(stopsOf, ({ id, lineId }: Running) => ({ id, lineId })),
    // `true`: an earlier try had arrived, though its answer got lost
    settled(outcome) {
      void alert('提示', outcome === true ? '停运成功' : outcome)
      return stopped()
    },
  })
  /** 0 is at once, 1 by application: the only way for who is no owner. Some kinds have no applications. */
  const ways = [{ text: '直接停运' }, { text: '提交停运申请' }]
  return once(async (row: Running, isOwner: boolean) => {
    const way = checkUpdate && isOwner ? await choose('停运', ways) : Number(!!checkUpdate)
    if (way === 1) return changes.stop(checkUpdate!, row)
    if (way === 0 && (await confirm('停运', `确定将在运${label}进行停运吗？`))) await stop(row)
  })
}
