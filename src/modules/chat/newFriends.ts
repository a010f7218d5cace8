import { ref } from 'vue'
import { context } from '@/core/context'
import { http, ok } from '@/core/http'
import { asList } from '@/core/locals'
import { loadOnce } from '@/kit/load'
import { applyFunc } from './friends'

interface Office {
  name: string
  userList?: { id: string; name: string }[]
}

/** Everybody in the user's company, by office. */
export function newFriendsCtrl() {
  const offices = ref<Office[]>([])
  const state = loadOnce(async () => {
    const params = { companyId: context.user.companyId }
    const answer = await http<Office[]>({ method: 'get', url: '/im/getAllOffice', params })
    if (!ok(answer, '1')) return false
    offices.value = asList(answer.t)
  })
  return { state, offices, add: (id: string, name: string) => applyFunc(`${id},${name}`) }
}
