import { http, ok } from '@/core/http'
import { asList } from '@/core/locals'
import { goto } from '@/core/screens'
import { pagedList } from '@/kit/list/pagedList'

export interface LineChoice {
  xlid: string
  lineName: string
}
/** The first step in adding towers to one's own: their line. */
export function chooseLineCtrl() {
  const list = pagedList<LineChoice>(async () => {
    const answer = await http<LineChoice[]>({ method: 'get', url: '/bas/chooseLine' })
    if (ok(answer, '0')) return { rows: asList(answer.t), more: false }
  })
  return { list, choose: ({ xlid }: LineChoice) => goto('chooseTower', { item: { xlid } }) }
}
