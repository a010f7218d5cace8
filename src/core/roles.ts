import { context } from './context'
import { http, ok } from './http'
import { asList, setting } from './locals'

/** A role of the user. The smaller `dataScope`, the wider the data the role may see. */
export interface Role {
  enname: string
  dataScope?: string
}
export const storedRoles = () => asList(setting('user_roleList'))
/** 3 sees everything, 2 the team, 1 the user's own records. */
export function getQuanXian(): 1 | 2 | 3 {
  const scopes = storedRoles().flatMap(({ dataScope }) => (String(dataScope ?? '').trim() ? [Number(dataScope)] : []))
  if (scopes.some(scope => scope < 4)) return 3
  return scopes.some(scope => scope < 6) ? 2 : 1
}
const teamManagers = new Set(
  'yjzzr zrsh scjsk yjzr yjzfzr yjzjsy yjzmanager yjmanager npgly sdhgly c jksry jsy sssgly'.split(' '),
)
export const checkIsBanZuManager = () => storedRoles().some(role => teamManagers.has(role.enname))

/** The roles of a user; nothing when the server refuses. */
export async function getRoleList(userId: string, quiet = false): Promise<Role[] | undefined> {
  const params = { userId }
  const answer = await http<Role[]>({ method: 'get', url: '/user/getRoleList', params, timeout: 5000, quiet })
  return ok(answer, '0') ? asList(answer.t) : undefined
}
/** The unit whose staff the map screens show: the user's work team, else the company. */
export const getUnitId = () => context.user.office?.id ?? context.user.companyId ?? ''
