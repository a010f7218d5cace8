import { decodedTwice } from '@/core/decodedTwice'
import { http, ok, silently } from '@/core/http'
import { asList } from '@/core/locals'
import { allPages, counted, type Page, type RowLook, serverPage } from '@/kit/list'
import { findAhead, keepFound, lastFound, orLastFound, orNothing, orOnPhone } from '@/kit/load'
import type { RegisterRow } from '../requests'
import { rowLook } from '../rows'
import type { AssumedTaskMembers } from '../assumed'

export interface RepairingRecord {
  companyId?: string
  companyName?: string
  /** Ids and names, each joined by commas, in the same order. */
  workTeams?: string
  workTeamNames?: string
  /** Who leads the work on site. */
  workUser?: string
  workUserName?: string
  acceptUserId?: string
  acceptUserName?: string
  accessType?: string
  workStartTimeStr?: string
  workEndTimeStr?: string
  workContent?: string
  remarks?: string
}
export interface WorkTask extends AssumedTaskMembers {
  id: string
  taskStatus?: string | number
  repairingRecord?: RepairingRecord
}
export interface Office {
  id: string
  name: string
}
export interface Employee {
  id: string
  empName: string
}

export const isEliminated = ({ defectStatus }: RegisterRow) => String(defectStatus) === '3'
/** A defect of a task, of which the crew may have repaired only some. */
export const repairLook = (defect: RegisterRow): RowLook => ({
  ...rowLook('defect', defect),
  ...(isEliminated(defect) && { right: '已消除', tone: 'good' }),
})
export const awaitsRepair = (task: WorkTask) => String(task.taskStatus) === '3'

export async function getWorkTask(workTaskId: string) {
  const answer = await http<WorkTask>({ method: 'get', url: '/bemrDefectRecord/getWorkTask', params: { workTaskId } })
  return ok(answer, '1') && answer.t ? answer.t : undefined
}
/** The defects of a task; with a text those that match it. */
export const defectsOfTask = (workTaskId: string, text = '') =>
  serverPage<RegisterRow>(1, {
    method: 'get',
    url: '/bemrDefectRecord/getDefectByTaskCondtion',
    params: decodedTwice({ workTaskId, condtion: text }),
    success: '1',
  })
/** "1" the companies, "3" the teams. `find` may also ask for them ahead. */
export const getOffice = (type: '1' | '3', find: typeof findAhead = orLastFound) =>
  find(`repairOffices_${type}`, async () =>
    asList((await http<Office[]>({ method: 'get', url: '/bemrDefectRecord/getOffice', params: { type } })).t),
  )

const pageSize = 12
const askEmps = (pageNo: number, search: string, quiet = false) =>
  serverPage<Employee>(pageNo, {
    method: 'post',
    url: '/bemrDefectRecord/getEmpList',
    params: decodedTwice({ userName: search }),
    success: '1',
    paging: counted(pageSize),
    quiet,
  })
const everybody = 'repairPeople'
/** Each page is kept as it comes: where one gets lost, the next opening of the list goes on from there. */
const findEverybody = () =>
  allPages(pageNo => findAhead(`${everybody}_${pageNo}`, () => askEmps(pageNo, '', true)), undefined, 60)
function peopleOnPhone(what: string, pageNo = 1): Employee[] {
  const { rows = [], more } = lastFound<Partial<Page<Employee>>>(`${what}_${pageNo}`) ?? {}
  return more ? [...rows, ...peopleOnPhone(what, pageNo + 1)] : rows
}
/** Without signal he finds those whom he has looked for by the same name, and searches among all who have come ahead. */
export function loadEmps(pageNo: number, search: string) {
  // beside the pages that came ahead: a new colleague may have moved somebody on to the next one since
  const named = `${everybody}_${search}`
  return orOnPhone(
    async () => keepFound(`${named}_${pageNo}`, await askEmps(pageNo, search)),
    // read, and not asked for: on a weak signal he has just waited for an answer
    async () => {
      const ahead = peopleOnPhone(everybody).filter(({ empName }) => empName.includes(search))
      const people = new Map([...peopleOnPhone(named), ...ahead].map(person => [person.id, person]))
      // the pages before this one are shown already
      const rows = [...people.values()].slice(pageSize * (pageNo - 1))
      return rows.length ? { rows, more: false } : undefined
    },
  )
}

/** For the form of a repair: there may be no signal at the defect. */
export const askAhead = () =>
  silently(() => orNothing(Promise.all([getOffice('1', findAhead), getOffice('3', findAhead), findEverybody()])))
