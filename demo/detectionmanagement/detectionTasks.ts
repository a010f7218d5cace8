import type { KindCode } from '@/domain/detection/kinds'
import { daysAgo, firstDetections, kindNames, onDeleted, onDetected, type StoredDetection } from '../detection/store'
import { addMenus } from '../menus'
import type { World } from '../world'
import { recordsOf, seedTasks, taskRecords } from './tasks'

addMenus('检测', 1000, ['检测任务', 'detectionTask'])

const taskOf = (world: World, kpiId: KindCode, towerIds: string, days: number, id: string) =>
  recordsOf(
    world,
    {
      kpiId,
      taskName: '年度周期检测',
      deptId: 'o-1',
      executiverId: 'u-liwei',
      towerIds,
      dispatcheDateStr: daysAgo(days),
    },
    id,
  )
const doneBy = ({ id, failed }: StoredDetection) => ({ finished: true, detectionId: id, status: failed ? '0' : '1' })

/** The lineman has two tasks of each kind: one that is open, and one that is done. */
seedTasks(world => {
  const his = firstDetections(world).filter(({ userId }) => userId === 'u-liwei')
  return (Object.keys(kindNames) as KindCode[]).flatMap(code => {
    const open = taskOf(world, code, code === 'JKJC' ? 'l-qd-020' : 'l-qd-003', -14, `jt-${code}`)
    const made = his.find(detection => detection.code === code)
    if (!made) return open
    return [...open, { ...taskOf(world, code, made.towerId, 1, `jd-${code}`)[0], ...doneBy(made) }]
  })
})

// a detection that is saved finishes the tasks of its kind at its tower, for all their executors
onDetected((world, kept) => {
  for (const task of taskRecords(world)) {
    const due = !task.finished && task.kpiId === kept.code && task.towerId === kept.towerId
    if (due || task.detectionId === kept.id) Object.assign(task, doneBy(kept))
  }
})
onDeleted((world, { id }) => {
  for (const task of taskRecords(world))
    if (task.detectionId === id) Object.assign(task, { finished: false, detectionId: undefined, status: undefined })
})
