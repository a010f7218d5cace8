import { ref } from 'vue'
import { context } from '@/core/context'
import { http, ok } from '@/core/http'
import { asList } from '@/core/locals'
import { loadOnce } from '@/kit/load/loadOnce'
import { applyFunc } from './friends'

interface Office {
  name: string
  userList?: { id: string; name: string }[]
}

/** Everybody in the user's company, by office. */
export function newFriendsCtrl() {
  const offices = ref<Office[]>([])
  /** Offices stand open until the user closes them. */
  const open = ref<number[]>([])
  const state = loadOnce(async () => {
    const params = { companyId: context.user.companyId }
    const answer = await http<Office[]>({ method: 'get', url: '/im/getAllOffice', params })
    if (!ok(answer, '1')) return false
    offices.value = asList(answer.t)
    open.value = offices.value.map((_, index) => index)
  })
  return { state, offices, open, add: (id: string, name: string) => applyFunc(`${id},${name}`) }
}
