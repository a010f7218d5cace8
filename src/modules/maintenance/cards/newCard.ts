import type { Answer } from '@/core/http'
import { ok } from '@/core/http'
import { asList } from '@/core/locals'
import type { Attempt } from '@/kit/draft/attempts'
import { isJustSent, type LookUp } from '@/kit/draft/lookUps'
import { orNothing } from '@/kit/load/orNothing'
import type { WorkText } from '../sheet'
import { getWwcZywb } from '../sheets/requests'

/** The codes of a kind of card in the list of a sheet's unfinished records: of a stored one, and where none is written. */
export interface ListedAs {
  stored: string
  unwritten: string
}
interface Sent {
  body: object
  /** The cards that the sheet had right before; nothing where the server did not say. */
  idsBefore?: string[]
}

/**
 * Finds out whether a new card whose answer got lost has arrived: its sheet lists it then. Where that does not tell, a
 * card that is sent again unchanged makes no second one, as it carries a `uuid`. Once it has been changed the user is
 * asked: it may be the card of the next tower by now, which would replace the one that has arrived. He is also asked when
 * the form has been left since: the card may have been opened from its sheet, filled further and signed, and sent again
 * it would be there twice, or lose that. `triesHere` are those since the form was opened.
 */
export function newCard(how: { rwdId: () => string; listedAs: ListedAs; body: () => object; triesHere: () => number }) {
  const { stored, unwritten } = how.listedAs
  async function listed() {
    const answer: Answer<WorkText[]> = await getWwcZywb(how.rwdId())
    return ok(answer, '0') ? asList(answer.t) : undefined
  }
  const idsIn = (texts?: WorkText[]) => texts?.filter(({ pageType }) => pageType === stored).map(({ id }) => id)
  let idsBefore: string[] | undefined
  let foundId: string | undefined

  const lookUp: LookUp<[], { id: string }> = {
    sent: (): Sent => ({ body: how.body(), idsBefore }),
    async find(attempts: Attempt[]) {
      foundId = undefined
      const texts = await listed()
      if (texts?.some(({ pageType }) => pageType === unwritten)) return { is: 'absent' }
      const sent = attempts.map(attempt => attempt.sent as Sent)
      const added = idsIn(texts)?.filter(id => !sent[0].idsBefore?.includes(id)) ?? []
      // later a colleague may have written it
      const isOwn = !!sent[0].idsBefore && added.length === 1 && isJustSent(attempts[0].time)
      if (isOwn) {
        foundId = added[0]
        return { is: 'present', record: { id: foundId } }
      }
      const now = JSON.stringify(how.body())
      const isSame = attempts.length <= how.triesHere() && sent.every(({ body }) => JSON.stringify(body) === now)
      return { is: isSame ? 'absent' : 'unknown' }
    },
  }
  return {
    lookUp,
    /** The card's id, where the look-up has found it. */
    foundId: () => foundId,
    /** Right before it is sent. */
    async noteBefore() {
      idsBefore = idsIn(await orNothing(listed()))
    },
  }
}
