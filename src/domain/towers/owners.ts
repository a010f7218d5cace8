import { context } from '@/core/context'
import { http, ok } from '@/core/http'
import { asList } from '@/core/locals'

interface TowerOwner {
  ownerEmp?: { id: string; empName: string }
}
/** Those who look after a tower; nothing when the server refuses. */
export async function getTowerOwnerId(towerId: string): Promise<TowerOwner[] | undefined> {
  const params = { towerId, userId: context.user.id }
  const answer = await http<TowerOwner[]>({ method: 'get', url: '/user/getTowerOwnerId', params, timeout: 5000 })
  return ok(answer, '0') ? asList(answer.t) : undefined
}
