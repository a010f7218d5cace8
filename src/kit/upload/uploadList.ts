import { context } from '@/core/context'
import { alert, confirm } from '@/core/feedback'
import { type ListScreen, listScreen } from '@/kit/list/listScreen'
import type { ListTable, ListTicks } from '@/kit/list/listTable'

interface UploadListTable<R> extends Omit<ListTable<R>, 'title' | 'ticks' | 'key'> {
  /** The number of records stands behind it. */
  title: string
  key: (row: R) => string
  /** Said when nothing is ticked. */
  noneTicked: string
  /** Which rows can be ticked, when not all; and what runs after a tick. */
  ticks?: Pick<ListTicks<R>, 'offered' | 'tapped'>
  /** Asked before they go up, when there is more to say than usual. */
  question?: (chosen: R[]) => string | false
  /** True when all have gone up: their ticks then go. Else the rows that are left stay ticked, for the next attempt. */
  upload(chosen: R[]): Promise<boolean>
}

const title = '数据上传'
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
  const screen: ListScreen<R> = listScreen({
    ...table,
    title: () => (screen.rows.length ? `${table.title}(${screen.rows.length})` : table.title),
    ticks: {
      ...table.ticks,
      key: table.key,
      order: 'tap',
      untickAll: '取消',
      none: () => uploadDatas_new([]),
      actions: chosen => [{ label: '上传', look: 'main', run: () => uploadDatas_new(chosen) }],
    },
  })
  return screen
}
