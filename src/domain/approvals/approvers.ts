import { context } from '@/core/context'
import { alert, loading } from '@/core/feedback'
import { http, ok } from '@/core/http'
import { refusalOr } from '@/core/refusals'
import { asList } from '@/core/locals'
import { tell, type Telling } from '@/kit/form'
import { pickMany } from '@/kit/pick/pickRows'

export interface Approver {
  id: string
  name: string
}
interface Options {
  /** Candidates that came with the application: while there are some, the server is not asked. */
  given?: () => readonly Approver[] | undefined
  /** How the user learns that there is nobody to choose, or that nobody was chosen. */
  tellBy?: Telling
  /** Somebody who was ticked, but whom a search hides when the user confirms, is left out. */
  shownOnly?: boolean
}

async function peopleOf(roleEnnames: string) {
  const params = { roleEnnames, userId: context.user.id }
  const answer = await loading(() =>
    http<Approver[]>({ method: 'post', url: '/common/chooseUser', params, timeout: 15_000 }),
  )
  if (ok(answer, '0')) return asList(answer.t)
  void alert(refusalOr(answer), '')
}

/**
 * Lets the user choose who decides, among the people of some roles (codes joined by commas). Returns their ids in the
 * list's order, joined by commas; nothing when the user gave up. A screen asks the server once for each choice of
 * roles, and finds its last approvers ticked.
 */
export function approverPicker({ given, tellBy = 'alert', shownOnly }: Options = {}) {
  const known = new Map<string, Approver[]>()
  let chosen: Approver[] = []
  async function candidates(roles?: string) {
    const atHand = given?.() ?? []
    if (atHand.length || !roles) return atHand
    const people = known.get(roles) ?? (await peopleOf(roles))
    if (people?.length) known.set(roles, people)
    else if (people) tell('该审批角色未分配人员！', tellBy)
    return people
  }
  return async (roles?: string): Promise<string | undefined> => {
    const rows = await candidates(roles)
    if (!rows) return
    // by their ids: the application may have been read anew since, and its candidates with it
    const ticked = rows.filter(({ id }) => chosen.some(one => one.id === id))
    const picked = await pickMany({
      title: '选择审批人',
      rows,
      label: ({ name }) => name,
      chosen: ticked,
      shownOnly,
      tellBy,
    })
    if (!picked) return
    chosen = rows.filter(approver => picked.includes(approver))
    return chosen.map(({ id }) => id).join(',')
  }
}
