import { counted, serverPage } from '@/kit/list'
import { type BaseHealth, baseFields, type DayHealth, health, reviewField } from './records'
import { membersOf } from '@/kit/form'

/** The health requests that no server is known to speak; see docs/servers/. */

/** The daily reports of a user, newest first. */
export const dayReports = (pageNo: number, userId: string) =>
  serverPage<DayHealth>(pageNo, {
    method: 'get',
    url: '/sysUserHealth/getUserHealthDayList',
    params: { userId },
    success: null,
    paging: counted(15),
  })

/** Saves a base record. Only a reviewer sends its review status. */
export function saveBase(record: BaseHealth, userId: string, reviewed: boolean) {
  const fields = [...baseFields, ...(reviewed ? [reviewField] : [])].map(({ key }) => key)
  const params = { id: record.id ?? '', userId, ...membersOf(record, fields) }
  return health<string>('post', 'saveSysUserHealth', params)
}
