import { alert, loading } from '@/core/feedback'
import { http, ok } from '@/core/http'
import { asList } from '@/core/locals'
import { systemError } from '@/domain/material/answers'
import { commaList } from '@/domain/material/labels'
import { pickMany, pickOne } from '@/kit/pick/pickRows'
import { listRequest } from '../applications/requests'

/** Who decides next. `approverIds` is a bare id, or holds several, each followed by a comma. */
export interface Superiors {
  approverIds: string
  approverNames: string
}
interface Superior {
  id: string
  name: string
  unit: string
}

async function superiors(): Promise<Superior[] | undefined> {
  type Group = { name?: string; userList?: { id: string; name: string }[] }
  const answer = await loading(() => http<Group[]>(listRequest('findSjshPeo')))
  if (!ok(answer, '0')) return void alert('提示', ok(answer, '-1') ? systemError : '未能获取上级审批人！')
  const people = asList(answer.t).flatMap(({ name: unit = '', userList }) =>
    asList(userList).map(({ id, name }) => ({ id: String(id), name, unit })),
  )
  // somebody may stand in two groups
  return people.filter((person, at) => people.findIndex(({ id }) => id === person.id) === at)
}
const look = { title: '上级审批人', label: ({ name }: Superior) => name, group: ({ unit }: Superior) => unit }

export async function chooseSuperior(): Promise<Superiors | undefined> {
  const rows = await superiors()
  const person = rows && (await pickOne({ ...look, rows }))
  return person && { approverIds: person.id, approverNames: person.name }
}
export async function chooseSuperiors({ approverIds }: Superiors): Promise<Superiors | undefined> {
  const rows = await superiors()
  if (!rows) return undefined
  const before = approverIds.split(',')
  const chosen = rows.filter(({ id }) => before.includes(id))
  const ticked = await pickMany({ ...look, rows, chosen, mayBeNone: true })
  if (!ticked) return undefined
  const people = rows.filter(person => ticked.includes(person)) // as they are listed, not as they were tapped
  // an empty choice is taken too: the alert does not stop it
  if (!people.length) void alert('提示', '请选择人员！')
  return { approverIds: commaList(people.map(({ id }) => id)), approverNames: people.map(({ name }) => name).join() }
}
