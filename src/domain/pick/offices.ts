import { http, ok, type Params } from '@/core/http'
import { asList } from '@/core/locals'

export interface Office {
  id: string
  name: string
  /** Its kind: "0" professional, "1" territorial, "2" public. */
  shudihua?: string
}
export const asChoices = (offices?: Office[]) => asList(offices).map(({ id, name }) => ({ value: id, label: name }))

/** The offices that the user may ask about; nothing when the server refuses. */
export async function officesBelow(params?: Params) {
  const answer = await http<Office[]>({ method: 'post', url: '/user/getOfficeByPId', params, timeout: 15_000 })
  return ok(answer, '1') ? asList(answer.t) : undefined
}
