import { context } from '@/core/context'
import { whenOutdated } from '@/core/renewal'
import { listScreen, type ListTable } from '@/kit/list'
import { tabCounts } from './assumed'
import { cloudPage, cloudRead } from './cloud'

interface PaperList<R> extends Pick<ListTable<R>, 'title' | 'row' | 'open' | 'standing' | 'actions' | 'buttons'> {
  /** The request for its rows. */
  list: string
  /** The request for the counts of its tabs. */
  counts: string
  /** The name under which the tab is sent. */
  tab: string
  /** The context's member that remembers the tab. */
  kept: string
  /** The names of the tabs "1" to "3", where they are not the usual ones. */
  labels?: readonly string[]
  /** The first tab has papers that wait for others too: its count is not red. */
  mixed?: boolean
}

/** The user's papers of one kind, on three tabs. */
export function paperList<R>({ list, counts, tab: tabName, kept, labels, mixed, ...table }: PaperList<R>) {
  const kvdUserId = context.user.id
  const screen = listScreen<R>({
    ...table,
    tabs: {
      kept,
      // a colleague's step takes a paper to another tab
      tapped: () => void count(),
      items: (labels ?? ['待处理', '进行中', '已完成']).map((label, at) => ({
        code: String(at + 1),
        label,
        due: !at && !mixed, // the papers of the first tab wait for the user
      })),
    },
    pages: ({ pageNo: pageNum, tab }) => cloudPage(list, { kvdUserId, [tabName]: tab, pageNum, pageSize: 10 }),
  })

  /** One answer has the counts of all tabs: it is asked for once, and not with each page of rows. */
  async function count() {
    Object.assign(screen.counts, tabCounts(await cloudRead<object>(counts, { kvdUserId })))
  }
  void count()
  whenOutdated(() => void count())
  return Object.assign(screen, { count })
}
