import { alert, confirm, loading } from '@/core/feedback'
import { RequestFailed } from '@/core/http'
import { currentScreen, switchToNamed } from '@/core/screens'
import type { ListScreen } from '@/kit/list/listScreen'
import type { Action, ListTicks } from '@/kit/list/listTable'
import { sendAndTell } from '@/kit/list/sendAndTell'

/** A row that can be handled: a warning, or a device with its warning. */
interface Handled {
  id: string
  /** Full address. */
  picFilePath?: string
  /** How far it has been handled, where the list says so. */
  warnClflagName?: string
}
interface Batch<R> {
  /** What a row is called, "预警". */
  word: string
  say: (text: string) => unknown
  share: (addresses: string[]) => unknown
  /** Returns the list, which does not exist yet when its ticks are made. */
  screen: () => ListScreen<R>
}

/** The ticks of a list whose rows are confirmed, dismissed or shared several at a time. */
export function warningBatch<R extends Handled>({ word, say, share, screen }: Batch<R>): ListTicks<R> {
  /** Rows whose request has left, and got no answer: it may have handled them all the same. */
  const unanswered = new Set<string>()
  /**
   * The chosen rows that still stand in the list as the user has seen them. For a row that a colleague has handled
   * meanwhile, the server would replace his decision by the user's.
   */
  async function stillOpen(chosen: R[]) {
    const { list } = screen()
    const isMissing = () => chosen.some(({ id }) => list.rows.every(row => row.id !== id))
    await loading(async () => {
      await list.renew()
      // warnings that have come in meanwhile push the last rows off their page
      for (let pages = 0; pages < 2 && isMissing(); pages++) await list.loadMore()
    })
    // the server has refused the rows, and the list shows why
    if (list.failed) return []
    const isAsSeen = (row: R) =>
      list.rows.some(({ id, warnClflagName }) => id === row.id && warnClflagName === row.warnClflagName)
    const changed = chosen.filter(row => !isAsSeen(row))
    // nobody can tell the user's own earlier try from a colleague's decision, which another try would replace
    const inDoubt = changed.filter(({ id }) => unanswered.has(id))
    const leftOut = changed.length - inDoubt.length
    if (leftOut) void alert(`${word}处理`, `有${leftOut}条${word}已有变化，本次未提交，请核对。`)
    const question = `有${inDoubt.length}条${word}已有变化，可能是上次提交已成功，也可能已由同事处理。仍要提交吗？`
    const buttons = { cancel: '不提交', ok: '仍要提交' }
    const sendsAgain = !!inDoubt.length && (await confirm(`${word}处理`, question, buttons))
    return chosen.filter(row => !changed.includes(row) || (sendsAgain && inDoubt.includes(row)))
  }
  /** `clFlag`: 1 confirms, 2 ignores, -1 finds them false. */
  async function plClSubmit(ticked: R[], decision: { clFlag: number; scgd?: number }) {
    const listState = currentScreen()
    const chosen = await stillOpen(ticked)
    if (!chosen.length) return
    const handling = sendAndTell({
      method: 'post',
      url: '/trans/plcl',
      params: { ids: chosen.map(({ id }) => id).join(','), ...decision },
      wait: '处理中...',
      success: '0',
      done: '处理成功！',
      refused: '保存失败，请重试！',
      tellBy: say,
    })
    const done = await handling.catch(failure => {
      const hasLeft = !(failure instanceof RequestFailed && failure.unsent)
      if (hasLeft) for (const { id } of chosen) unanswered.add(id)
      throw failure
    })
    for (const { id } of chosen) unanswered.delete(id)
    // the list is opened anew without its search, which may have been for these rows alone
    if (done && currentScreen() === listState) switchToNamed(listState)
  }
  async function shareImg(chosen: R[]) {
    const pictures = screen()
      .list.rows.filter(row => chosen.some(({ id }) => id === row.id))
      .flatMap(({ picFilePath }) => picFilePath || [])
    if (!pictures.length) return say('请先选择需要分享的照片！')
    await share(pictures)
    screen().ticks?.clear()
  }
  const confirmed = (label: string, text: string, run: Action['run'], look?: Action['look']): Action => ({
    label,
    look,
    confirm: [`${word}处理`, text],
    run,
  })
  return {
    key: row => row.id,
    order: 'tap',
    none: () => say(`请选择${word}！`),
    actions: chosen => [
      confirmed('分享', '您确定确认需要分享这些图片吗？', () => shareImg(chosen)),
      confirmed('忽略', `您确定忽略此${word}吗？`, () => plClSubmit(chosen, { clFlag: 2 })),
      confirmed('误报', `您确定这些${word}误报吗？`, () => plClSubmit(chosen, { clFlag: -1 })),
      confirmed('确认', `您确定确认这些${word}吗？`, () => plClSubmit(chosen, { clFlag: 1, scgd: 1 }), 'main'),
    ],
  }
}
