import { alert, loading, openPopup, toast } from '@/core/feedback'
import { type Answer, ok } from '@/core/http'
import { bare } from '@/kit/form/compare'
import { unlessLost } from '@/kit/load/unlessLost'
import type { businessTables } from './assumed'

/** One field of one record. Kind and field are the code's own words, never something that was typed. */
export type Business = {
  businessTable: (typeof businessTables)[keyof typeof businessTables]
  businessId: string
  businessField: 'equipName' | 'wRemarks' | 'jobCode' | 'signPath'
  businessContent: string
}

type Field = Business['businessField']
/**
 * What the user types while he puts texts right, by their fields, and what he has found there. It belongs into the
 * `keepEntered` of the screen.
 */
export type Corrections = Partial<Record<Field | `${Field} found`, string>>

interface Correcting {
  max: number
  /** Reads the record anew, and returns the text as colleagues have left it. */
  read: () => Promise<string | undefined>
  send: (text: Business) => Promise<Answer>
}
/** Lets the user put a stored text right; true when the server has a new one of his. */
export async function correctText(text: Business, how: Correcting, corrections: Corrections) {
  const { businessField: field } = text
  let stored = text.businessContent
  if (!stored) return false
  /** What he has read, or sent without an answer: any other text is a colleague's, and shown to him first. */
  const known = [corrections[`${field} found`] ?? stored]
  /**
   * Those that got no answer: the server may have the last of them. It has what he typed before the client ended, where
   * that stands there in place of what he had found.
   */
  const unanswered = known[0] !== stored && corrections[field] === stored ? [stored] : []
  function forget() {
    delete corrections[field]
    delete corrections[`${field} found`]
  }
  /** The user gives up a correction that may have arrived: he, and those who have signed, have to know of it. */
  async function hasArrived() {
    const now = unanswered.length ? await unlessLost(loading(how.read)) : undefined
    const isThere = !!now && unanswered.some(text => bare(text) === bare(now))
    if (isThere) toast('上次提交的修改已生效', 'bottom')
    return isThere
  }
  for (;;) {
    const corrected = await openPopup<string>(() => import('@/domain/review/DescriptionSheet.vue'), {
      title: '内容修改',
      text: corrections[field] ?? stored,
      max: how.max,
      emptyToo: true,
      onTyped: (typed: string) => void Object.assign(corrections, { [field]: typed, [`${field} found`]: known.at(-1) }),
    })
    // with the stored text he takes back a correction that may have arrived: that has to be sent
    const isUnchanged = corrected === stored && !unanswered.length
    if (corrected === undefined || isUnchanged || !corrected.trim()) {
      if (corrected?.trim() === '') toast('内容不能为空！', 'bottom')
      forget()
      return hasArrived()
    }
    try {
      const now = await unlessLost(loading(how.read))
      if (now && ![...known, corrected].some(one => bare(one) === bare(now))) {
        await alert('提示', `同事已将内容改为：${now}\n请核对后重新保存。`)
        stored = now
        known.push(now)
        continue
      }
      known.push(corrected)
      unanswered.push(corrected)
      const answer = await loading(() => how.send({ ...text, businessContent: corrected }))
      const isTaken = ok(answer, '0')
      toast(answer.flag || (isTaken ? '修改成功' : '修改失败'), 'bottom')
      if (isTaken) forget()
      return isTaken
    } catch {
      // no answer: the pop-up opens again, with the text as it was typed
    }
  }
}
