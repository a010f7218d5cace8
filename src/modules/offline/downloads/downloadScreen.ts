import { alert, confirm, showToastTop } from '@/core/feedback'
import { type Download, downloading } from '@/kit/download/download'
import { type ListScreen, listScreen } from '@/kit/list/listScreen'
import type { RowLook } from '@/kit/list/listTable'
import type { Brought, Page, Refusal } from '@/kit/list/pagedList'

/** All in which the download screens differ. */
export interface Source<Local, Offer> {
  title: string
  /** With it both tabs can be searched; the offers then come in one piece, and are searched on the phone. */
  search?: { placeholder: string; nameOf: (offer: Offer) => string | undefined }

  /** What is on the phone. */
  local: (pageNo: number, text: string) => Promise<Page<Local> | Local[]>
  lookOfLocal: (row: Local) => RowLook
  open?: (row: Local) => void
  /** Deletes all that is on the phone. Without `failed` a failure is told in the database's own words. */
  clear: { question: string; run: () => Promise<void>; done: string; failed?: string }

  /** What the server offers. */
  offers: (pageNo: number) => Promise<Page<Offer> | Refusal>
  lookOfOffer: (offer: Offer) => RowLook
  idOf: (offer: Offer) => string
  idsOnPhone: () => Promise<string[]>
  /** Why one cannot be downloaded. */
  hindrance?: (offer: Offer) => string | false
  /** What is on the phone already is downloaded again after another question. */
  asksAgain?: boolean
  /** Answers true when it is stored, and has told the user. */
  download: (offer: Offer) => Promise<boolean>
}

/** 0 not on the phone, 2 on the phone, 1 downloaded just now. */
type Mark = 0 | 1 | 2
const marks: Record<Mark, RowLook> = {
  0: { right: '未下载' },
  1: { right: '下载完成', tone: 'good' },
  2: { right: '已下载', tone: 'good' },
}
type Offered<Offer> = { offer: Offer; xiazaiflag: Mark }
type Entry<Local, Offer> = { local: Local } | Offered<Offer>

/** Two tabs: what is on the phone, which can be cleared, and what the server offers, which can be downloaded. */
export function downloadScreen<Local, Offer>(source: Source<Local, Offer>) {
  const { search, clear, open } = source
  /** The offers as they came, and the text they were last searched with. */
  let last: { page: Page<Offer>; text: string } | undefined
  const justNow = new Set<string>()

  async function offers(pageNo: number, text: string): Promise<Brought<Offered<Offer>>> {
    const page = last && last.text !== text ? last.page : await source.offers(pageNo)
    if ('refused' in page) return page
    last = { page, text }
    const onPhone = new Set(await source.idsOnPhone())
    function markOf(id: string): Mark {
      if (!onPhone.has(id)) return 0
      return justNow.has(id) ? 1 : 2
    }
    const matches = page.rows.filter(offer => !search || (search.nameOf(offer) ?? '').includes(text.trim()))
    return { ...page, rows: matches.map(offer => ({ offer, xiazaiflag: markOf(String(source.idOf(offer))) })) }
  }
  async function onPhone(pageNo: number, text: string) {
    const page = await source.local(pageNo, text.trim())
    const { rows, more } = Array.isArray(page) ? { rows: page, more: false } : page
    return { rows: rows.map(local => ({ local })), more }
  }

  async function download(entry: Offered<Offer>) {
    const hindrance = source.hindrance?.(entry.offer)
    if (hindrance) return alert('提示', hindrance)
    const again = source.asksAgain && entry.xiazaiflag
    if (!(await confirm('提示', again ? '确认重新下载数据吗?' : '确认下载数据吗?'))) return
    if (!(await source.download(entry.offer))) return
    justNow.add(String(source.idOf(entry.offer)))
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
    return true
  }

  const screen: ListScreen<Entry<Local, Offer>> = listScreen<Entry<Local, Offer>>({
    title: source.title,
    tabs: {
      items: [
        { code: '1', label: '已下载' },
        { code: '2', label: '可下载' },
      ],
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
    actions: entry => [
      'offer' in entry && {
        label: entry.xiazaiflag ? '重新下载' : '下载',
        look: entry.xiazaiflag ? 'minor' : 'main',
        run: () => download(entry),
      },
    ],
    buttons: tab => [
      // also offered when a search finds nothing: it clears all rows, not only those that were found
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
  const { show } = screen
  screen.show = tab => {
    screen.text = ''
    last = undefined
    justNow.clear()
    return show(tab)
  }
  return screen
}

const pageSize = 10
/** A page of a local list that is read ten rows at a time. */
export const inTens =
  <Local>(read: (text: string, limit: number, offset: number) => Promise<Local[]>) =>
  async (pageNo: number, text: string) => {
    const rows = await read(text, pageSize, (pageNo - 1) * pageSize)
    return { rows, more: rows.length >= pageSize }
  }

/** What the screens of day plans and of supervision plans have in common. */
export const clearingPlans = {
  question: '确认清除您所有巡视计划的本地数据吗?',
  done: '清除成功！',
}
export async function downloadingPlan(work: (run: Download) => Promise<void>) {
  const done = await downloading(work, '正在下载中，勿退出系统，请耐心等待。。。')
  if (done) showToastTop('下载成功！')
  return done
}
