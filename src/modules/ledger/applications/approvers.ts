import { context } from '@/core/context'
import { alert, loading } from '@/core/feedback'
import { http, ok } from '@/core/http'
import { pickMany } from '@/kit/pick/pickRows'

export interface Approver {
  id: string
  name: string
}

/**
 * Lets the user choose who decides, among the people of some roles (codes joined by commas); answers their ids joined
 * by commas, nothing when the user gave up. A screen asks the server once, and finds its last choice ticked.
 */
export function approverPicker(roleEnnames: string) {
  let people: Approver[] = []
  let chosen: Approver[] = []
  async function load() {
    const params = { roleEnnames, userId: context.user.id }
    const answer = await loading(() =>
      http<Approver[]>({ method: 'post', url: '/common/chooseUser', params, timeout: 15_000 }),
    )
    if (ok(answer, '0')) people = answer.t ?? []
    else void alert(answer.flag ?? '', '')
    return ok(answer, '0')
  }
  return async (): Promise<string | undefined> => {
    if (!people.length && !(await load())) return
    if (!people.length) void alert('提示', '该审批角色未分配人员！')
    const title = '选择审批人'
    const picked = await pickMany({ title, rows: people, label: one => one.name, chosen, shownOnly: true })
    if (picked) chosen = picked
    return picked?.map(one => one.id).join(',')
  }
}
