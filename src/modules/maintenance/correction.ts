import { alert, loading, openPopup, toast } from '@/core/feedback'
import { type Answer, ok } from '@/core/http'
import { bare } from '@/kit/form'
import { unlessLost } from '@/kit/load'
import type { businessTables } from './assumed'

/** One field of one record. Kind and field are the code's own words, never something that was typed. */
export type Business = {
  businessTable: (typeof businessTables)[keyof typeof businessTables]
  businessId: string
  businessField: 'equipName' | 'wRemarks' | 'jobCode' | 'signPath'
  businessContent: string
}

/** What the user types while he puts texts right, and what he knows to be there. The screen gives it to `keepEntered`. */
export type Corrections = Partial<Record<Business['businessField'], { typed: string; known: (string | undefined)[] }>>

interface Correcting {
  max: number
  /** The text as the screen has it. */
  shown: () => string | undefined
  /** Reads the record into the screen anew, as colleagues have left it. */
  load: () => Promise<unknown>
  send: (text: Business) => Promise<Answer>
}
/** Lets the user put a stored text right; true when the server has another one by then. */
export async function correctText(
  text: Omit<Business, 'businessContent'>,
  { max, shown, load, send }: Correcting,
  corrections: Corrections,
) {
  const { businessField: field } = text
  if (!shown()) return false
  /** What he has read, or sent without an answer: any other text is a colleague's, and shown to him first. */
  let known = corrections[field]?.known ?? [shown()]
  const isClear = (now = shown()) => [shown(), ...known].every(one => one === now)
  for (;;) {
    const corrected = await openPopup<string>(() => import('@/domain/review/DescriptionSheet.vue'), {
      title: '内容修改',
      text: corrections[field]?.typed ?? shown(),
      max,
      emptyToo: true,
      onTyped: (typed: string) => (corrections[field] = { typed, known: [...known] }),
    })
    // with the stored text he takes back a correction that may have arrived: that has to be sent
    if (!corrected?.trim() || isClear(corrected)) {
      if (corrected?.trim() === '') toast('内容不能为空！', 'bottom')
      delete corrections[field]
      break
    }
    try {
      await unlessLost(loading(load))
      const now = shown()
      if (now && ![...known, corrected].some(one => bare(one) === bare(now))) {
        await alert('提示', `同事已将内容改为：${now}\n请核对后重新保存。`)
        known = [now]
        continue
      }
      known.push(corrected)
      const answer = await loading(() => send({ ...text, businessContent: corrected }))
      const isTaken = ok(answer, '0')
      toast(answer.flag || (isTaken ? '修改成功' : '修改失败'), 'bottom')
      if (isTaken) delete corrections[field]
      break
    } catch {
      // no answer: the pop-up opens again, with the text as it was typed
    }
  }
  // one that got no answer may have arrived, also where he has given it up
  if (isClear()) return false
  await load()
  return shown() !== known[0]
}
