/*
 * Keeps the list of detections that are due on towers and turns them into tasks. The list is
 * worked out from the towers of a world and then changed in place. A warning starts with
 * `ifGenerateTask` "0", becomes "1" when a task is made for it and "2" when it is ignored, and
 * leaves the list once its detection is done. Tasks themselves go into the list shared through
 * `taskRecords`.
 */
import type { KindCode } from '@/domain/detection/kinds'
import type { Warning } from '@/modules/detectionmanagement/warnings/requests'
import { type Answers, no, page, yes } from '../answers'
import { daysAgo, kindNames, onDetected } from '../detection/store'
import { part, type World } from '../world'
import { recordsOf, type Task, taskRecords } from './tasks'

/**
 * `reason` is set only when a warning is ignored, and `warningCounts` tells ignored ones by it.
 */
type Stored = Required<Omit<Warning, 'detectionId'>> & { reason?: string }
const inTurn: KindCode[] = ['LZJC', 'GPJDDZCL', 'HWJC', 'DTJC', 'ZSXJC', 'YHMDJC', 'JKJC']

/** Of each nine towers one has a detection that is overdue, and another has two that are due soon. */
export const warnings = part(world =>
  world.lines.flatMap(({ towers, officeId: deptId }) =>
    towers.flatMap(({ id: towerid, towerNo, lineId, lineName, voltageGrade, orders }) => {
      const round = Math.floor(orders / 9)
      // Positive days lie in the past, negative ones ahead. With `orders` 16 the round is 1 and
      // the remainder 7, so two warnings fall due in 3 and in 5 days.
      const due = { 4: [3 + (round % 20)], 7: [-2 - (round % 60), -4 - (round % 60)] }[orders % 9] ?? []
      return due.map((days, at): Stored => {
        // The step of 2 gives the two warnings of one tower different kinds, which keeps their ids
        // apart. For `orders` 16 the places are 2 and 4: "HWJC" and "ZSXJC".
        const xmCode = inTurn[(round + at * 2 + due.length - 1) % inTurn.length]
        const place = { towerid, towerNo, lineId, lineName, voltageGrade, deptId }
        const kind = { xmCode, periodName: kindNames[xmCode] }
        return { id: `yj-${towerid}-${xmCode}`, ...kind, ...place, periodyear: daysAgo(days), ifGenerateTask: '0' }
      })
    }),
  ),
)
/** The warnings that are due by the end of a month, or all. */
export const dueBy = (world: World, month?: string) =>
  warnings(world).filter(warning => !month || warning.periodyear.slice(0, 7) <= month)
/** How many detections are overdue, and how many are due soon; ignored warnings do not count. */
export function warningCounts(some: Stored[]) {
  const standing = some.filter(one => !one.reason)
  // Dates are compared as text, so they must stay year first and padded. One due today is not yet
  // past and falls into `overdueCount`, which holds all the rest: of 5 standing with 2 past, the
  // counts are 2 and 3.
  const expireCount = standing.filter(one => one.periodyear < daysAgo(0)).length
  return { expireCount, overdueCount: standing.length - expireCount }
}

// after a detection the tower is not due for a whole period: its warning goes
onDetected((world, { code, towerId }) => {
  const at = warnings(world).findIndex(warning => warning.xmCode === code && warning.towerid === towerId)
  if (at >= 0) warnings(world).splice(at, 1)
})

export const answers: Answers = {
  'POST /olvuDetectionWarn/listForOlvuDetectionWarn'(asked, world, { user }) {
    // An absent or empty condition does not narrow. The tower number goes through `unescape`
    // because that reads "%uXXXX", on which `decodeURI` throws.
    const found = dueBy(world, asked.month).filter(
      one =>
        (['lineId', 'deptId', 'ifGenerateTask'] as const).every(key => !asked[key] || one[key] === asked[key]) &&
        one.lineName.includes(decodeURI(asked.lineName ?? '')) &&
        one.periodName.includes(decodeURI(asked.periodName ?? '')) &&
        one.towerNo.includes(unescape(asked.towerNo ?? '')),
    )
    // leaders and managers give out tasks
    return { ...page(found, asked.pageNo, asked.pageSize), flag: user!.positionId === '16' ? '1' : '0' }
  },
  'POST /olvuDetectionWarn/ignoreYj'({ userId, chooseIds = '', reason }, world) {
    // Warnings that already have a task or are ignored are passed over, even if chosen.
    const chosen = warnings(world).filter(
      warning => chooseIds.split(',').includes(warning.id) && warning.ifGenerateTask === '0',
    )
    if (!userId || !reason || !chosen.length) return { t: '操作失败' }
    for (const one of chosen) Object.assign(one, { ifGenerateTask: '2', reason })
    return { t: '操作成功' }
  },
  'POST /olvuDetectionWarn/saveTask'(_, world, { json }) {
    const required = ['kpiId', 'periodCode', 'deptId', 'executiverId', 'dispatcheDateStr', 'lineId', 'towerIds']
    if (required.some(key => !json?.[key])) return no('参数不完整', '0')
    const { deptId, executiverId, towerIds, dispatcheDateStr, remarks } = json as Task
    // Each code in `periodCode` becomes the `kpiId` of its own set of records: 2 codes, 3 known
    // towers and 2 executors make 12.
    for (const kpiId of json.periodCode.split(',')) {
      const made = recordsOf(world, { kpiId, taskName: remarks, deptId, executiverId, towerIds, dispatcheDateStr })
      taskRecords(world).unshift(...made)
      // Goes by the records made, so a tower id that the world does not know marks no warning.
      for (const warning of warnings(world)) {
        if (warning.xmCode === kpiId && made.some(task => task.towerId === warning.towerid))
          warning.ifGenerateTask = '1'
      }
    }
    return yes(undefined, '1')
  },
}
