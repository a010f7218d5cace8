import { context } from '@/core/context'
import { loading, notice, pick } from '@/core/feedback'
import { http, ok } from '@/core/http'
import { asList } from '@/core/locals'
import type { Field } from '@/kit/form'
import { orLastFound, unrefusedBare } from '@/kit/load'
import { asChoices } from './offices'

export interface Team {
  id: string
  name: string
}
export interface Member {
  id: string
  empName: string
}
/** Asks for the teams, or for the people of one. */
const askStaff = (params: { type: 1 } | { type: 2; deptId?: string }) =>
  loading(() =>
    unrefusedBare<{ officeList?: Team[]; empList?: Member[] }>({ method: 'get', url: '/bas/getDataForCommon', params }),
  )

const getTeams = async () => (await askStaff({ type: 1 })).officeList
/** The work teams as the choices of a search condition. */
export const teamItems = async () => (await getTeams())?.map(({ id: value, name: label }) => ({ value, label }))
/** Asks for a work team, with "全部" (an empty id) first; nothing when the user gave up or no list came. */
export async function pickTeam() {
  const teams = await getTeams()
  return teams && pick('班组', [{ id: '', name: '全部' }, ...teams], team => team.name)
}
/** The same for one of a team's people. */
export async function pickMember(deptId?: string) {
  const { empList } = await askStaff({ type: 2, deptId })
  return empList && pick('人员', [{ id: '', empName: '全部' }, ...empList], person => person.empName)
}

/** The maintenance stations of the user's company as choices; nothing when the server refuses. */
export async function stationItems() {
  const params = { companyId: context.user.companyId }
  const answer = await http<Team[]>({ method: 'get', url: '/olvuXjKpiTask/getOfficeByCompanyId', params })
  return ok(answer, '1') ? asChoices(answer.t) : undefined
}
/** The people of a station; nothing when the server refuses. */
export const stationUsers = (id?: string) =>
  orLastFound(`people_${id}`, async () => {
    const answer = await http<Member[]>({ method: 'get', url: '/olvuXjKpiTask/getUserListBydeptId', params: { id } })
    return ok(answer, '1') ? asList(answer.t) : undefined
  })

interface PersonOptions<R> extends Field<R> {
  /** Whose people are offered. */
  station(record: R): string | undefined
  /** What is said while no station is chosen, and when it has no people; and for how many milliseconds. */
  noStation?: string
  nobody?: string
  noticeMs?: number
}
/** The field, or the search condition, that takes one of a station's people. */
export function personField<R>(options: PersonOptions<R>): Field<R> {
  const { station, noStation = '请先选择班组！', nobody = '人员加载中或班组下没人', noticeMs, ...field } = options
  return {
    ...field,
    async offers(record) {
      if (!station(record)) return void notice(noStation, noticeMs)
      const people = await stationUsers(station(record))
      if (!people?.length) return void notice(nobody, noticeMs)
      return people.map(({ id, empName }) => ({ value: id, label: empName }))
    },
  }
}
