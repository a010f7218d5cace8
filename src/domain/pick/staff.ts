import { loading, pick } from '@/core/feedback'
import { httpBare, type Params } from '@/core/http'

export interface Team {
  id: string
  name: string
}
export interface Member {
  id: string
  empName: string
}
const common = async (params: Params) =>
  (await loading(() =>
    httpBare<{ officeList?: Team[]; empList?: Member[] } | null>({
      method: 'get',
      url: '/bas/getDataForCommon',
      params,
    }),
  )) ?? {}

const getTeams = async () => (await common({ type: 1 })).officeList
/** The work teams as the choices of a search condition. */
export const teamItems = async () => (await getTeams())?.map(({ id: value, name: label }) => ({ value, label }))
/** Asks for a work team, with "全部" (an empty id) first; nothing when the user gave up or there are none. */
export async function pickTeam() {
  const teams = await getTeams()
  return teams && pick('班组', [{ id: '', name: '全部' }, ...teams], team => team.name)
}
/** The same for one of a team's people. */
export async function pickMember(deptId?: string) {
  const { empList } = await common({ type: 2, deptId })
  return empList && pick('人员', [{ id: '', empName: '全部' }, ...empList], person => person.empName)
}
