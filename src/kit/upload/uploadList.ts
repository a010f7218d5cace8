import { context } from '@/core/context'
import { alert, confirm } from '@/core/feedback'
import { type ListScreen, listScreen } from '@/kit/list/listScreen'
import type { Action, ListTable, ListTicks } from '@/kit/list/listTable'
import { isInDoubt } from './outcomes'

interface UploadListTable<R> extends Omit<ListTable<R>, 'title' | 'ticks' | 'key'> {
  /** The number of records stands behind it. */
  title: string
  key: (row: R) => string
  /** Said when nothing is ticked. */
  noneTicked: string
  /** Which rows can be ticked, when not all; what runs after a tick; and the key of ticks, where an upload changes `key`. */
  ticks?: Partial<Pick<ListTicks<R>, 'offered' | 'tapped' | 'key'>>
  /** Asked before they go up, when there is more to say than usual. */
  question?: (chosen: R[]) => string | false
  /** True when all have gone up: their ticks then go. Else the rows that are left stay ticked, for the next attempt. */
  upload(chosen: R[]): Promise<boolean>
}

const title = '数据上传'
const maybeStored = '上次上传没有收到答复，服务器可能已有这条记录，重新填写会造成重复。请先再次上传。仍要删除吗？'
/** A list of records that wait on the phone: the user ticks some, and they go up in that order. */
export function uploadList<R>({ noneTicked, question, upload, ...table }: UploadListTable<R>) {
  async function uploadDatas_new(chosen: R[]) {
    if (context.internetStatus === false) return alert('网络异常', '网络连接已经断开,无法上传!')
    if (!chosen.length) return alert(title, noneTicked)
    if (!(await confirm(title, question?.(chosen) || '确定进行上传吗？'))) return
    try {
      if (await upload(chosen)) screen.ticks!.clear()
    } finally {
      await screen.list.renew()
    }
  }
  /** Whoever deletes a record whose upload got no answer, and enters it anew, may have it on the server twice. */
  function asksWhereInDoubt(action: Action, id: string): Action {
    if (action.look !== 'danger') return action
    const mayRun = async () => !(await isInDoubt(id)) || confirm(title, maybeStored, { ok: '删除' })
    return { ...action, run: async () => (await mayRun()) && action.run() }
  }
  const screen: ListScreen<R> = listScreen({
    ...table,
    actions: (row, tab) =>
      table.actions?.(row, tab).map(action => action && asksWhereInDoubt(action, table.key(row))) ?? [],
    title: () => (screen.rows.length ? `${table.title}(${screen.rows.length})` : table.title),
    ticks: {
      key: table.key,
      ...table.ticks,
      order: 'tap',
      untickAll: '取消',
      none: () => uploadDatas_new([]),
      actions: chosen => [{ label: '上传', look: 'main', run: () => uploadDatas_new(chosen) }],
    },
  })
  return screen
}
