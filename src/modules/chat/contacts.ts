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

export const imObj = reactive({
  /** The id of the user who chats; empty while nobody is logged in. */
  currentsession: '',
  /** The id under which he uploads pictures. */
  currentUser: '',
  /** Himself, and everybody with whom he can chat. */
  initData: nobody(),
})

/** Whose chat is shown. It names the deployment too: on two of them, one user id may belong to two people. */
export let chatAccount = ''
const key = () => `${chatAccount}_chat_contacts` as const
/** Shows the contacts that the phone has kept, until `loadContacts` has the server's. */
export function showContactsOf(userId: string) {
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

/** A new picture of a person has the old address. So it is fetched anew with each message that comes from him. */
const renewed = reactive<Record<string, number>>({})
const started = Date.now()
export function renewPicture(address: string) {
  renewed[address] = Date.now()
}
export const personPicture = (address: string) => `${address}?${renewed[address] ?? started}`
