import type { WorkTask } from '@/modules/register/repairs/requests'
import { type Answers, no, page, yes } from '../answers'
import { toDos } from '../uavorders/toDos'
import { part, teams, type World } from '../world'
import { asRow, keep, recordOf, records, statuses } from './store'

/** One task for the first accepted defects of each line; "3" waits for its repair, "4" for the evaluation after it. */
export const workTasks = part(world =>
  world.lines.flatMap((line): (WorkTask & { defectIds: string[] })[] => {
    const due = records(world, 'defect').filter(
      record => record.lineId === line.id && record.status === statuses.accepted,
    )
    const defectIds = due.map(({ id }) => id).sort()
    const { id: companyId, name: companyName } = world.people[0].company
    const task = {
      id: `work-${line.id}`,
      taskStatus: '3',
      taskName: `${line.name}消缺`,
      workContent: '结合停电，消除已审核的缺陷',
      repairingRecord: { companyId, companyName, workTeams: '', workTeamNames: '' },
      defectIds: defectIds.slice(0, 4),
    }
    return due.length ? [task] : []
  }),
)
const taskOf = (world: World, id: string) => workTasks(world).find(task => task.id === id)
const asTask = ({ defectIds: _, ...task }: WorkTask & { defectIds: string[] }) => task
/** The crew repairs, and the section evaluates the state afterwards. */
const dueTo: Record<string, string> = { [teams.repair.id]: '3', [teams.section.id]: '4' }
toDos.workTaskList = (world, me) =>
  workTasks(world)
    .filter(task => task.taskStatus === dueTo[me.office.id])
    .map(asTask)
const offices = (world: World): Record<string, { id: string; name: string }[]> => ({
  1: [world.people[0].company],
  2: [teams.section],
  3: [teams.first, teams.second, teams.drone, teams.repair],
})
const required = ['recordIds', 'companyId', 'workTeams', 'workUser', 'acceptUserId', 'workEndTimeStr']

export const answers: Answers = {
  'GET /bemrDefectRecord/getWorkTask': ({ workTaskId }, world) => {
    const task = taskOf(world, workTaskId)
    return task ? yes(asTask(task), '1') : no('没有该任务', '0')
  },
  'GET /bemrDefectRecord/getDefectByTaskCondtion': ({ workTaskId, condtion = '' }, world) => {
    const task = taskOf(world, workTaskId)
    if (!task) return no('没有该任务', '0')
    const defects = task.defectIds.flatMap(id => recordOf(world, 'defect', id) ?? [])
    const found = defects.filter(({ defectContent }) => defectContent?.includes(decodeURI(condtion)))
    return yes(
      found.map(one => asRow(world, 'defect', one)),
      '1',
    )
  },
  'GET /bemrDefectRecord/getOffice': ({ type }, world) => ({
    t: offices(world)[type]?.map(({ id, name }) => ({ id, name })),
  }),
  'POST /bemrDefectRecord/getEmpList': ({ pageNo, pageSize, userName = '' }, world) => {
    const found = world.people.filter(({ empName }) => empName.includes(decodeURI(userName)))
    return page(
      found.map(({ id, empName }) => ({ id, empName })),
      pageNo,
      pageSize,
      '1',
    )
  },
  'POST /bemrDefectRecord/saveRepairing': (sent, world) => {
    const { taskRecordId, recordIds, ...record } = sent
    const task = taskOf(world, taskRecordId)
    if (task?.taskStatus !== '3') return no('该任务不在消缺环节', '0')
    const lacking = required.find(member => !sent[member])
    if (lacking) return no(`缺少${lacking}`, '0')
    const repaired = recordIds.split(',')
    if (!repaired.every(id => task.defectIds.includes(id))) return no('缺陷不属于该任务', '0')
    const isOpen = (id: string) => recordOf(world, 'defect', id)?.status !== statuses.eliminated
    if (!repaired.every(isOpen)) return no('缺陷已消除', '0')
    for (const id of repaired) keep(world, 'defect', { ...recordOf(world, 'defect', id)!, status: statuses.eliminated })
    const names = {
      companyName: offices(world)[1].find(({ id }) => id === record.companyId)?.name,
      workTeamNames: offices(world)[3]
        .flatMap(({ id, name }) => (record.workTeams.split(',').includes(id) ? name : []))
        .join(','),
      workUserName: world.person(record.workUser)?.empName,
      acceptUserName: world.person(record.acceptUserId)?.empName,
    }
    // it goes on when all of its defects are repaired
    const taskStatus = task.defectIds.some(isOpen) ? '3' : '4'
    const remarks = decodeURI(record.remarks)
    Object.assign(task, { taskStatus, repairingRecord: { ...record, ...names, remarks } })
    return yes(undefined, '1')
  },
}
