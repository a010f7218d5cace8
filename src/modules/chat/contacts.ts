import { reactive } from 'vue'
import { account } from '@/core/context'
import { type Answer, httpBare } from '@/core/http'
import { asList, locals } from '@/core/locals'

declare module '@/core/locals' {
  interface Stored {
    [key: `${string}_chat_contacts`]: InitData
  }
}

/** A conversation is one with a person or with a group. */
export type ChatType = 'friend' | 'group'

export interface Person {
  id: string
  username: string
  avatar?: string
}
export interface Group {
  id: string
  groupname: string
  avatar?: string
}
interface InitData {
  mine: Partial<Person>
  friend: { groupname?: string; list: Person[] }[]
  group: Group[]
}
const nobody = (): InitData => ({ mine: {}, friend: [], group: [] })

/** Who is chatting (`currentsession`), under which id he uploads pictures, and with whom he can chat. */
export const imObj = reactive({ currentsession: '', currentUser: '', initData: nobody() })

/** The account whose chat the phone keeps; its name holds the deployment too, as two of them may share an id. */
export let chatAccount = ''
const key = () => `${chatAccount}_chat_contacts` as const
/** Begins with the contacts of the last time, so that the names are there before the server has answered. */
export function contactsOf(userId: string) {
  Object.assign(imObj, { currentsession: userId, currentUser: userId })
  chatAccount = userId && account(userId)
  take(userId ? locals.getObject(key()) : {})
}
export async function loadContacts() {
  const user = imObj.currentsession
  const url = `/user/getInitList?id=${encodeURIComponent(user)}`
  const { t } = await httpBare<Answer<Partial<InitData>>>({ method: 'post', url, timeout: 15_000 })
  if (!t || user !== imObj.currentsession) return
  take(t)
  locals.setObject(key(), imObj.initData)
}
function take({ mine, friend, group }: Partial<InitData>) {
  const friends = asList(friend).map(section => ({ ...section, list: asList(section.list) }))
  imObj.initData = { mine: mine ?? {}, friend: friends, group: asList(group) }
  imObj.currentUser = mine?.id ?? imObj.currentsession
}

export const personOf = (id: string) =>
  imObj.initData.friend.flatMap(({ list }) => list).find(person => String(person.id) === id)
export const groupOf = (id: string) => imObj.initData.group.find(group => String(group.id) === id)

/** Pictures of people change under their address: each message that comes in fetches its sender's anew. */
const renewed = reactive<Record<string, number>>({})
const started = Date.now()
export function renewPicture(address: string) {
  renewed[address] = Date.now()
}
export const personPicture = (address: string) => `${address}?${renewed[address] ?? started}`
