import { context } from '@/core/context'
import type { DictItem } from '@/core/dicts'
import { http, ok, type Params } from '@/core/http'
import { asList } from '@/core/locals'
import { unlessLost } from '@/kit/load'
import { dictionaries, textOf } from '@/kit/form'
import { listIn } from '@/kit/list'
import type { AssumedTicketMembers } from './assumed'

export interface TicketRow extends AssumedTicketMembers {
  id: string
  /** "1" a work ticket, "2" a work order, "3" a job ticket. */
  workType?: string | number
  actTaskDefKey?: string
}
/** A ticket of any kind, with the task of its workflow that waits for the user. */
export interface Ticket extends AssumedTicketMembers {
  id: string
  actTaskId: string
  procInsId: string
  /** The node that it stands at. */
  actTaskDefKey: string
}

export const post = <T>(url: string, params?: Params) => http<T>({ method: 'post', url, params })

export const waitingForMe = () => ({ type: '1', currUser: context.user.loginName, currUserId: context.user.id })

/** Whether the ticket still stands in the user's list. Where the server does not give that, it counts as there. */
export async function waitsForMe(list: string, id: string) {
  const waiting = listIn(await unlessLost(post<TicketRow[]>(list, waitingForMe())))
  return 'refused' in waiting || waiting.rows.some(row => row.id === id)
}

export const permitModes = dictionaries(async url => {
  const answer = await post<DictItem[]>(url)
  // a button without words could be tapped, and nobody would know what it says
  return ok(answer, '0') ? asList(answer.t).filter(({ label, value }) => label && textOf(value)) : undefined
})('/uav/persionList')

/** Stores a signature. The server answers with the picture's path and its file name, joined by a comma. */
export const signaturePicApp = (base64Str: string) =>
  http<string>({ method: 'post', url: '/uav/signaturePicApp', json: { base64Str, loginName: context.user.loginName } })
