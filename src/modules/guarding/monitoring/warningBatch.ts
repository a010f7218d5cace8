import { confirm, loading } from '@/core/feedback'
import { currentScreen, switchToNamed } from '@/core/screens'
import { type Action, type ListScreen, type ListTicks, orShownAnew, sendAndTell } from '@/kit/list'

/** A row that can be handled: a warning, or a device with its warning. */
interface Handled {
  id: string
  /** Full address. */
  picFilePath?: string
}
interface Batch<R> {
  /** What a row is called, "预警". */
  word: string
  say: (text: string) => unknown
  share: (addresses: string[]) => unknown
  /** What the user has to know of rows that are handled already, where the list does not show it. */
  handled?: (chosen: R[]) => Promise<string | undefined>
  /** Returns the list, which does not exist yet when its ticks are made. */
  screen: () => ListScreen<R>
}

/** The ticks of a list whose rows are confirmed, dismissed or shared several at a time. */
export function warningBatch<R extends Handled>({ word, say, share, handled, screen }: Batch<R>): ListTicks<R> {
  const title = `${word}处理`
  /** `clFlag`: 1 confirms, 2 ignores, -1 finds them false. */
  async function plClSubmit(chosen: R[], decision: { clFlag: number; scgd?: number }) {
    const listState = currentScreen()
    const done = await sendAndTell({
      method: 'post',
      url: '/trans/plcl',
      params: { ids: chosen.map(({ id }) => id).join(','), ...decision },
      wait: '处理中...',
      success: '0',
      done: '处理成功！',
      refused: '保存失败，请重试！',
      tellBy: say,
    })
    // the list is opened anew without its search, which may have been for these rows alone
    if (done && currentScreen() === listState) switchToNamed(listState)
  }
  async function shareImg(chosen: R[]) {
    if (!(await confirm(title, '您确定确认需要分享这些图片吗？'))) return
    const pictures = screen()
      .list.rows.filter(row => chosen.some(({ id }) => id === row.id))
      .flatMap(({ picFilePath }) => picFilePath || [])
    if (!pictures.length) return say('请先选择需要分享的照片！')
    await share(pictures)
    screen().ticks?.clear()
  }
  const decides = (label: string, text: string, chosen: R[], decision: Parameters<typeof plClSubmit>[1]): Action => ({
    label,
    async confirm() {
      const emphasis = handled && (await loading(() => handled(chosen)))
      return confirm(title, text, { emphasis })
    },
    async run() {
      const isLost = await orShownAnew(() => plClSubmit(chosen, decision))
      // the list then shows which of them are handled. The others stay ticked
      if (isLost) await loading(screen().list.renew)
    },
  })
  return {
    key: row => row.id,
    order: 'tap',
    none: () => say(`请选择${word}！`),
    actions: chosen => [
      { label: '分享', run: () => shareImg(chosen) },
      decides('忽略', `您确定忽略此${word}吗？`, chosen, { clFlag: 2 }),
      decides('误报', `您确定这些${word}误报吗？`, chosen, { clFlag: -1 }),
      { ...decides('确认', `您确定确认这些${word}吗？`, chosen, { clFlag: 1, scgd: 1 }), look: 'main' },
    ],
  }
}
