import { alert, choose, confirm, once } from '@/core/feedback'
import { allPages, byId, carrying, type Rows } from '@/kit/draft/lookUps'
import { saving } from '@/kit/draft/saving'
import { ledgerChanges } from '../applications/flow'
import { askCovered, outcomeOf } from '../askCovered'
import { ledgerPage } from '../ledgerPage'
import type { BaseChange } from './baseChangeList'

interface Running {
  id: string
  lineId?: string
}
interface Stoppable {
  /** How people call the kind, and its code when it is stopped ("01" conductors ... "08" towers). */
  label: string
  code: string
  /** The kind's request that prepares an application; a kind without one is stopped at once. */
  checkUpdate?: string
}
/** The stops of a record since that day, without those that were taken back. */
async function stopsOf({ id, lineId }: Running, beginChangeDate: string): Promise<Rows<BaseChange>> {
  const asked = (pageNo: number) => ({ pageNo, tab: '', text: '', conditions: { beginChangeDate } })
  const changes = await allPages(pageNo =>
    ledgerPage<BaseChange>('/baseChange/listForBaseChange', asked(pageNo), { lineId }),
  )
  const stops = carrying(changes, { beforeSb: id })
  if ('refused' in stops) return stops
  return { rows: stops.rows.filter(({ changeStateStr }) => !changeStateStr?.includes('撤')) }
}
/**
 * What a ledger list needs to take a record out of service: by application, or at once; the equipment owner of the
 * line may choose. Answers the way it went, and the list has to be loaded again; nothing when it was given up.
 */
export function stopping({ label, code, checkUpdate }: Stoppable) {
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
  })
  /** Takes it out of service after a question; answers true when the server has answered, yes or no. */
  async function tingYun(row: Running) {
    if (!(await confirm('停运', `确定将在运${label}进行停运吗？`))) return false
    const outcome = await stop(row)
    if (!outcome) return false
    void alert('提示', outcome === true ? '停运成功' : outcome)
    return true
  }
  return once(async (row: Running, isOwner: boolean): Promise<'atOnce' | 'applied' | undefined> => {
    const ways = [{ text: '直接停运' }, { text: '提交停运申请' }]
    const way = !checkUpdate ? 0 : isOwner ? await choose('停运', ways) : 1
    if (way === 0 && (await tingYun(row))) return 'atOnce'
    if (way === 1 && (await changes.stop(checkUpdate!, row))) return 'applied'
  })
}
