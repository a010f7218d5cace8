import { alert, confirm, showToastTop } from '@/core/feedback'
import { withoutTelling } from '@/core/http'
import { whetherShown } from '@/core/screens'
import { noteSurprise } from '@/core/strayTaps'
import { type Download, downloading } from '@/kit/download/download'
import {
  type Actions,
  allPages,
  type Brought,
  contains,
  listScreen,
  type ListScreen,
  type Page,
  type Refusal,
  type RowLook,
} from '@/kit/list'
import { orNothing } from '@/kit/load'

/** What a download screen has of its own: `Local` are the rows on the phone, `Offer` those of the server. */
export interface Source<Local, Offer> {
  title: string
  /** With this, both tabs can be searched. The server then sends all offers at once, and they are searched here. */
  search?: { placeholder: string; nameOf: (offer: Offer) => string | undefined }

  /** The rows on the phone. */
  local: (pageNo: number, text: string) => Promise<Page<Local> | Local[]>
  lookOfLocal: (row: Local) => RowLook
  open?: (row: Local) => void
  /** Deletes all rows on the phone. Without the text `failed`, a failure is told in the database's own words. */
  clear: { question: string; run: () => Promise<void>; done: string; failed?: string }

  /** What the server offers. `isWhole`: where it refuses a part of it, that counts for all. */
  offers: (pageNo: number, isWhole?: boolean) => Promise<Page<Offer> | Refusal>
  /** For work that can be withdrawn, with the ids of all that is offered: notes that, and returns whether it is news. */
  noteOffered?: (ids: string[]) => Promise<boolean>
  /** The buttons of a row on the phone. */
  actionsOfLocal?: (row: Local) => Actions
  lookOfOffer: (offer: Offer) => RowLook
  idOf: (offer: Offer) => string
  idsOnPhone: () => Promise<string[]>
  /** Why an offer cannot be downloaded. */
  hindrance?: (offer: Offer) => string | false
  /** For an offer that is on the phone already the question is "确认重新下载数据吗?". */
  asksAgain?: boolean
  /** Downloads and stores an offer, and tells the user. Returns true when it is stored. */
  download: (offer: Offer) => Promise<boolean>
}

/** 0: not on the phone. 1: downloaded just now. 2: on the phone from before. */
type Mark = 0 | 1 | 2
const marks: Record<Mark, RowLook> = {
  0: { right: '未下载' },
  1: { right: '下载完成', tone: 'good' },
  2: { right: '已下载', tone: 'good' },
}
type Offered<Offer> = { offer: Offer; xiazaiflag: Mark }
type Entry<Local, Offer> = { local: Local } | Offered<Offer>

/** A screen of two tabs: the rows on the phone, which can be cleared, and what the server offers for download. */
export function downloadScreen<Local, Offer>(source: Source<Local, Offer>) {
  const { search, clear, open } = source
  /** The latest offers, and the text that they were searched for. */
  let latest: { page: Page<Offer>; text: string } | undefined
  const downloadedNow = new Set<string>()
  const isShown = whetherShown()

  async function offers(pageNo: number, text: string): Promise<Brought<Offered<Offer>>> {
    // when only the text has changed, the server is not asked again
    const page = latest && latest.text !== text ? latest.page : await source.offers(pageNo)
    if ('refused' in page) return page
    latest = { page, text }
    const onPhone = new Set(await source.idsOnPhone())
    function markOf(id: string): Mark {
      if (!onPhone.has(id)) return 0
      return downloadedNow.has(id) ? 1 : 2
    }
    const matches = page.rows.filter(offer => !search || contains(search.nameOf(offer), text))
    return { ...page, rows: matches.map(offer => ({ offer, xiazaiflag: markOf(String(source.idOf(offer))) })) }
  }
  async function onPhone(pageNo: number, text: string) {
    const page = await source.local(pageNo, text.trim())
    const { rows, more } = Array.isArray(page) ? { rows: page, more: false } : page
    return { rows: rows.map(local => ({ local })), more }
  }

  /** Nobody waits for it: who has no signal sees his rows as they were marked last. */
  async function compare() {
    const pages = () => allPages(pageNo => source.offers(pageNo, true))
    const offered = await orNothing(withoutTelling(pages, { failures: [], inBackground: true }))
    if (!offered || 'refused' in offered) return
    const isNews = await source.noteOffered!(offered.rows.map(offer => String(source.idOf(offer))))
    if (!isNews || screen.tab !== '1') return
    await screen.list.renew()
    // a mark makes its row higher: the rows below have moved
    if (isShown()) noteSurprise()
  }

  async function download(entry: Offered<Offer>) {
    const hindrance = source.hindrance?.(entry.offer)
    if (hindrance) return alert('提示', hindrance)
    const isAgain = source.asksAgain && entry.xiazaiflag
    if (!(await confirm('提示', isAgain ? '确认重新下载数据吗?' : '确认下载数据吗?'))) return
    if (!(await source.download(entry.offer))) return
    downloadedNow.add(String(source.idOf(entry.offer)))
    entry.xiazaiflag = 1
  }
  async function clearAll() {
    try {
      await clear.run()
    } catch (failure) {
      if (!clear.failed) throw failure
      return showToastTop(clear.failed)
    }
    showToastTop(clear.done)
    // the list is loaded again
    return true
  }

  const screen: ListScreen<Entry<Local, Offer>> = listScreen<Entry<Local, Offer>>({
    title: source.title,
    tabs: {
      items: [
        { code: '1', label: '已下载' },
        { code: '2', label: '可下载' },
      ],
      // begins anew: without a search, and with the offers that the server has now
      tapped() {
        screen.text = ''
        latest = undefined
        downloadedNow.clear()
      },
    },
    get empty() {
      return screen.tab === '1' && !screen.text ? '还没有下载，请到「可下载」中选择' : undefined
    },
    search: search && { placeholder: search.placeholder },
    pages: ({ pageNo, tab, text }) => (tab === '1' ? onPhone(pageNo, text) : offers(pageNo, text)),
    key: entry => ('offer' in entry ? source.idOf(entry.offer) : entry),
    row: entry =>
      'offer' in entry
        ? { ...source.lookOfOffer(entry.offer), ...marks[entry.xiazaiflag] }
        : source.lookOfLocal(entry.local),
    open: open && (entry => ('offer' in entry ? download(entry) : open(entry.local))),
    actions: entry =>
      'offer' in entry
        ? [
            {
              label: entry.xiazaiflag ? '重新下载' : '下载',
              look: entry.xiazaiflag ? 'minor' : 'main',
              run: () => download(entry),
            },
          ]
        : (source.actionsOfLocal?.(entry.local) ?? []),
    buttons: tab => [
      // also there when a search has found nothing, as it clears all rows, not only those that were found
      tab === '1' &&
        (screen.rows.length > 0 || !!screen.text) && {
          label: '清除',
          look: 'danger',
          confirm: ['提示', clear.question],
          run: clearAll,
          after: 'reload',
        },
    ],
  })
  if (source.noteOffered) void compare()
  return screen
}

const pageSize = 10
/** For `local`: pages of ten rows from a table. */
export const inTens =
  <Local>(read: (text: string, limit: number, offset: number) => Promise<Local[]>) =>
  async (pageNo: number, text: string) => {
    const rows = await read(text, pageSize, (pageNo - 1) * pageSize)
    return { rows, more: rows.length >= pageSize }
  }

/** For `clear` on the screens of day plans and of supervision plans. */
export const clearingPlans = {
  question: '确认清除您所有巡视计划的本地数据吗?',
  done: '清除成功！',
}
/** For `download` on the same screens. */
export async function downloadingPlan(work: (run: Download) => Promise<void>) {
  const done = await downloading(work, '正在下载中，勿退出系统，请耐心等待。。。')
  if (done) showToastTop('下载成功！')
  return done
}
