/*
 * Lets the user pick a team and then one of its people, and rings that person by video. The page
 * gets the teams as a list and `call` for a chosen team, which fetches the team's people, asks for
 * one and hands both user ids to `startVideoIM`.
 */
import { context } from '@/core/context'
import { loading, once, showToastTop } from '@/core/feedback'
import { http } from '@/core/http'
import { pagedList, serverPage } from '@/kit/list'
import { pickOne } from '@/kit/pick/pickRows'
import { startVideoIM } from './videoCall'

interface Office {
  id: string
  name: string
}
interface Colleague {
  id: string
  empName: string
  positionName?: string
}

/** Calls a colleague by video: first the team, then the person. */
export function videoChatCtrl() {
  const { user } = context
  const offices = pagedList<Office>(async () => {
    const params = { companyId: user.company?.id }
    return serverPage(1, { method: 'post', url: '/im/findOffice', params, success: null })
  })
  const call = once(async (office: Office) => {
    const params = { officeId: office.id, userId: user.id }
    const { t: rows } = await loading(() => http<Colleague[]>({ method: 'post', url: '/im/findEmpByOffice', params }))
    if (!rows?.length) return showToastTop('该部门暂无人员')
    const label = (person: Colleague) => person.empName
    const person = await pickOne({ title: office.name, rows, label, note: ({ positionName }) => positionName })
    // Without a choice `startVideoIM` does not run, so the server records no call.
    if (person) await startVideoIM(user.id, person.id)
  })
  return { offices, call }
}
