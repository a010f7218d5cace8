/*
 * Builds three list screens of applications: for repair, for scrap and for inspection. The first
 * two spread a shared part of the table, with its tabs, a search for each tab, the look of a row
 * and the button for signing, then add their own title, pages and targets. The tab code picks the
 * search, the button and the source of pages alike, so `dqm` must be spelled the same in each of
 * those places. The inspection screen has no tabs and a single search.
 */
import { goto } from '@/core/screens'
import { materialPage } from '@/domain/material/answers'
import { listScreen, type ListTable } from '@/kit/list'
import { type Paper, paperLook } from './papers'
import { inspectionPage, listRequest, ofUser, scrapPage } from './requests'
import { searchByTab, searchIn } from './searches'
import { savedSigning, unsignedRepairs, unsignedScraps } from './signSaved'

interface OwnPapers {
  kept: 'wxglTab' | 'bfglTab'
  /** What one of these applications is called. */
  what: string
  /**
   * Goes to `savedSigning` here, while the caller takes the pages of tab `dqm` from the same
   * object; both must be of one kind.
   */
  unsigned: typeof unsignedRepairs
  /** What is searched: see `searchIn`. */
  asTyped: (keyof Paper)[]
  /**
   * `mcode` and `mCode` are both keys of `Paper`, so the compiler accepts either spelling on
   * either list.
   */
  anyCase: (keyof Paper)[]
}
/** The user's own applications; on a second tab those that he still has to sign. */
function signedOrNot({ kept, what, unsigned, asTyped, anyCase }: OwnPapers) {
  const { open } = savedSigning(unsigned)
  return {
    tabs: {
      kept,
      items: [
        { code: 'ysq', label: '已申请' },
        { code: 'dqm', label: '待签名' },
      ],
    },
    search: searchByTab({
      ysq: searchIn<Paper>({ asTyped, anyCase: [...anyCase, 'sResult'] }),
      dqm: searchIn<Paper>({ asTyped, anyCase }),
    }),
    row: paperLook(what),
    actions: ({ id }, tab) => [tab === 'dqm' && { label: '签名', look: 'main', run: () => open(id) }],
  } satisfies Partial<ListTable<Paper>>
}

export const wxglCtrl = () =>
  listScreen<Paper>({
    ...signedOrNot({
      kept: 'wxglTab',
      what: '维修申请',
      unsigned: unsignedRepairs,
      asTyped: ['applicantName', 'applyTimeStr'],
      anyCase: ['mcode', 'sstatus', 'remark'],
    }),
    title: '维修管理',
    // `ofUser()` is called anew for each page, not once when the screen is built.
    pages: ({ pageNo, tab }) =>
      tab === 'dqm' ? unsignedRepairs.page(pageNo) : materialPage(pageNo, listRequest('wxglIndexList', ofUser())),
    open: item => goto('wxglDetail', { item }),
    buttons: () => [{ label: '维修申请', look: 'main', run: () => goto('wxsq', { wxsqPageType: '1' }) }],
  })

export const bfglIndexCtrl = () =>
  listScreen<Paper>({
    ...signedOrNot({
      kept: 'bfglTab',
      what: '报废申请',
      unsigned: unsignedScraps,
      asTyped: ['applicantName', 'remark', 'rootName'],
      anyCase: ['mCode', 'sStatus'],
    }),
    title: '报废管理',
    pages: ({ pageNo, tab }) => (tab === 'dqm' ? unsignedScraps.page(pageNo) : scrapPage(pageNo, 'bfglIndexList', 3)),
    open: item => goto('bfglDetail', { item }),
    buttons: () => [{ label: '报废申请', look: 'main', run: () => goto('bfsq') }],
  })

export const bySender = searchIn<Paper>({ asTyped: ['applicantName', 'applyTimeStr', 'remark'], anyCase: ['mcode'] })
export const jcglCtrl = () =>
  listScreen<Paper>({
    title: '检测管理',
    pages: ({ pageNo }) => inspectionPage(pageNo),
    search: bySender,
    row: paperLook('检测申请'),
    open: item => goto('jcsqDetail', { item }),
    buttons: () => [{ label: '检测申请', look: 'main', run: () => goto('jcsq') }],
  })
