import { type Context, context } from '@/core/context'
import { listScreen } from '@/kit/list/listScreen'
import type { ListTable } from '@/kit/list/listTable'
import { tabCounts } from './assumed'
import { cloudPage, cloudRead, type Envelope } from './cloud'

export interface PaperList<R> extends Pick<ListTable<R>, 'title' | 'row' | 'open' | 'actions' | 'buttons' | 'corner'> {
  /** The requests of its rows and of its counts, and the name that the tab travels by. */
  list: string
  counts: string
  tab: string
  envelope?: Envelope
  /** The context's member that remembers the tab. */
  kept: keyof Context
  /** What the tabs "1" to "3" are called, when not by whose turn it is. */
  labels?: readonly string[]
}

/** The user's papers of one kind, on three tabs. */
export function paperList<R>({ list, counts, tab: tabName, envelope, kept, labels, ...table }: PaperList<R>) {
  const kvdUserId = context.user.id
  return listScreen<R>({
    ...table,
    tabs: {
      kept,
      items: (labels ?? ['待处理', '进行中', '已完成']).map((label, at) => ({
        code: String(at + 1),
        label,
        due: !at,
      })),
      counts: async () => tabCounts(await cloudRead<object>(counts, { kvdUserId }, envelope)),
    },
    pages: ({ pageNo: pageNum, tab }) =>
      cloudPage(list, { kvdUserId, [tabName]: tab, pageNum, pageSize: 10 }, envelope),
    renewsOnReturn: true,
  })
}
