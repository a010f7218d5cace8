import { alert, choose, confirm, once } from '@/core/feedback'
import { ledgerChanges } from '../applications/flow'
import { held, outcomeOf } from '../held'

/** Takes equipment out of service at once, after a question; answers true when the server has answered, yes or no. */
async function tingYun(label: string, code: string, ids: string) {
  if (!(await confirm('停运', `确定将在运${label}进行停运吗？`))) return false
  const params = { ids, type: code }
  const answer = await held('提交中...', { method: 'get', url: '/baseChange/tingYun', params })
  void alert('提示', outcomeOf(answer))
  return true
}

interface Stoppable {
  /** How people call the kind, and its code when it is stopped ("01" conductors ... "08" towers). */
  label: string
  code: string
  /** The kind's request that prepares an application; a kind without one is stopped at once. */
  checkUpdate?: string
}
/**
 * What a ledger list needs to take a record out of service: by application, or at once; the equipment owner of the
 * line may choose. Answers the way it went, and the list has to be loaded again; nothing when it was given up.
 */
export function stopping({ label, code, checkUpdate }: Stoppable) {
  const changes = ledgerChanges()
  return once(async (row: { id: string }, isOwner: boolean): Promise<'atOnce' | 'applied' | undefined> => {
    const ways = [{ text: '直接停运' }, { text: '提交停运申请' }]
    const way = !checkUpdate ? 0 : isOwner ? await choose('停运', ways) : 1
    if (way === 0 && (await tingYun(label, code, row.id))) return 'atOnce'
    if (way === 1 && (await changes.stop(checkUpdate!, row))) return 'applied'
  })
}
