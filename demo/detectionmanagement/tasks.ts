import type { TaskRecord } from '@/modules/detectionmanagement/tasks/requests'
import type { Answers } from '../answers'
import { daysAgo } from '../detection/store'
import { part, type World } from '../world'

/** What a dispatcher gives out; several executors, or towers, are joined by commas. */
export interface Task extends Pick<TaskRecord, 'kpiId' | 'kpiCode' | 'taskName'> {
  deptId: string
  executiverId: string
  towerIds: string
  dispatcheDateStr: string
  remarks?: string
}
export interface StoredTask extends TaskRecord, Omit<Task, 'towerIds' | 'dispatcheDateStr'> {
  dispatcheDateStr: string
  finished: boolean
  /** The day on which it was given out. */
  createDate: string
}

/** A record for each tower and executor. With a `taskId` they are the same in every world: "k-1-0", "k-1-1". */
export const recordsOf = (world: World, { towerIds, ...task }: Task, taskId = world.newId()): StoredTask[] =>
  towerIds
    .split(',')
    .flatMap(id => world.tower(id) ?? [])
    .flatMap(({ id: towerId, towerNo, towerName, lineId, lineName, voltageGrade }) =>
      task.executiverId
        .split(',')
        .map(executiverId => ({ executiverId, towerId, towerNo, towerName, lineId, lineName, voltageGrade })),
    )
    .map((place, at) => ({ ...task, ...place, taskId, id: `${taskId}-${at}`, finished: false, createDate: daysAgo(0) }))

const seeds: ((world: World) => StoredTask[])[] = []
/** Lets a file add the tasks of the first day. */
export const seedTasks = (seed: (world: World) => StoredTask[]) => void seeds.push(seed)
/** The records of all tasks, detections and KPI inspections alike, the latest first. */
export const taskRecords = part(world => seeds.flatMap(seed => seed(world)))

export const answers: Answers = {
  'GET /olvuXjKpiTask/getDetectionList': ({ executiverId, status }, world) => ({
    t: taskRecords(world).filter(
      record => record.executiverId === executiverId && (!status || record.finished === (status === '1')),
    ),
  }),
}
