/*
 * Answers the statistics of detection work in two halves: how many tasks are done, and how the
 * detections turned out. Each request is narrowed first, by `tasksOf` or by `detected`, and only
 * then counted, grouped or paged. Nothing is stored here apart from seeded tasks; the figures are
 * worked out anew from the shared stores at each request. The table `counting` drives the second
 * half, giving both the counters and the list requests of each kind.
 */
import { type Answers, type Handler, page, yes } from '../answers'
import { placeNames } from '../detection/saves'
import { type Counting, standardKinds } from '../detection/standard'
import { daysAgo, detections, firstDetections, inDays, kindNames, type StoredDetection } from '../detection/store'
import { crossings, fits, namedEntry, teamOf } from '../ledger/crossings'
import { addMenus } from '../menus'
import type { World } from '../world'
import { recordsOf, seedTasks, type StoredTask, taskRecords } from './tasks'

addMenus('检测管理', 1090, ['检测进度统计', 'detectRwTj'], ['检测结果统计', 'detectTj'])

type Asked = Record<string, string>
/**
 * A string with one decimal: 2 of 3 gives "66.7", 0 of 5 gives "0.0". The plain "0" stands for
 * nothing to count and avoids a division by zero.
 */
const percent = (part: number, all: number) => (all ? ((part * 100) / all).toFixed(1) : '0')

// ---- tasks

/** The second team made its detections by tasks; every third tower of those has to be done again. */
seedTasks(world =>
  firstDetections(world)
    .filter(detection => detection.officeId === 'o-2' && detection.userId === 'u-zhaolei')
    .flatMap(({ id, code: kpiId, towerId: towerIds, userId: executiverId, day, failed }, at) => {
      const task = { kpiId, taskName: '年度周期检测', deptId: 'o-2', executiverId, towerIds }
      const [made] = recordsOf(world, { ...task, dispatcheDateStr: day }, `je-${id}`)
      // `createDate` is set to the day of the detection, because `tasksOf` filters by it.
      const done = { ...made, createDate: day, finished: true, detectionId: id, status: failed ? '0' : '1' }
      // The indexes 0, 3, 6 and so on get a second task, left open, for the same tower;
      // `daysAgo(-20)` is twenty days ahead.
      return [done, ...(at % 3 ? [] : recordsOf(world, { ...task, dispatcheDateStr: daysAgo(-20) }, `jf-${id}`))]
    }),
)

/** A team's people see its own tasks. */
function tasksOf(world: World, asked: Asked) {
  const team = world.person(asked.userId)?.office.id
  // Someone whose office has lines of its own is held to that office's tasks; for other offices
  // `tasksOf` sets no such limit.
  const ownOnly = world.lines.some(line => line.officeId === team)
  // Tasks of inspections lie in the same store, and the test against `kindNames` keeps them out:
  // 'k-cw' is no kind of detection. A status of '1' asks for finished tasks, another non-empty one
  // for open tasks.
  return taskRecords(world).filter(
    task =>
      task.kpiId in kindNames &&
      (!ownOnly || task.deptId === team) &&
      fits(task, asked, 'deptId', 'lineId', 'kpiId', 'voltageGrade') &&
      (!asked.lineIds || asked.lineIds.split(',').includes(task.lineId!)) &&
      (!asked.status || task.finished === (asked.status === '1')) &&
      inDays(task.createDate, asked.beginCreateDate, asked.endCreateDate),
  )
}
function progress(tasks: StoredTask[]) {
  const ywc = tasks.filter(task => task.finished).length
  return { ywc, wwc: tasks.length - ywc, wcl: percent(ywc, tasks.length) }
}
const ratesBy =
  (key: 'deptId' | 'kpiId' | 'lineId', named: (task: StoredTask) => object): Handler =>
  (asked, world) => {
    // Rows come in the order in which their ids first turn up among the tasks. A group has at
    // least the task its id came from, so `group[0]` exists and can supply the name.
    const tasks = tasksOf(world, asked)
    const rows = [...new Set(tasks.map(task => task[key]))].map(id => {
      const group = tasks.filter(task => task[key] === id)
      return { [key]: id, ...named(group[0]), ...progress(group) }
    })
    // Without a page size all rows are answered. With one, just the list is taken out of the page,
    // so both answers have the same shape.
    return yes(asked.pageSize ? page(rows, asked.pageNo, asked.pageSize).t.list : rows, '1')
  }

// ---- results

const passedOrNot = (key: string, passed: string, failed: string) => ({ key, counts: { hgsl: passed, bhgsl: failed } })
/** The name of each kind's list, and how its results are counted. */
const counting: Record<string, Counting & { list?: string }> = {
  HWJC: { list: 'hwjc', key: 'conclusion', counts: { zcsl: '1', ybsl: '2', yzsl: '3', wjqxsl: '4' } },
  XGJC: { list: 'xgjc', key: 'conclusion', counts: { yjsl: '2', ejsl: '3', sjsl: '4' } },
  GPJDDZCL: { list: 'jddzcl', ...passedOrNot('gaugeflag', '0', '1') },
  JKJC: passedOrNot('ifhg', '1', '0'),
}
// Kinds that don't say how they are counted use `ifhg`, with '01' for passed and '02' for failed.
for (const [code, { family, counting: ofKind = passedOrNot('ifhg', '01', '02') }] of Object.entries(standardKinds))
  counting[code] = { list: family.toLowerCase(), ...ofKind }
/**
 * Has to follow the loop above, or the standard kinds would be missing from the counts and the
 * list requests. JKJC has no `list`, so it gets no request of that form.
 */
const rows = Object.entries(counting)

function detected(world: World, asked: Asked) {
  const all = detections(world)
  // Compares with all stored detections, not just those asked for: a later one outside the chosen
  // days still supersedes. Two of the same day don't supersede each other.
  const superseded = (one: StoredDetection) =>
    all.some(other => other.code === one.code && other.towerId === one.towerId && other.day > one.day)
  // `filter` makes a new array, so sorting leaves the order of the store alone. The detection's
  // own `officeId` is put over the tower's before comparing.
  return all
    .filter(
      one =>
        fits({ ...world.tower(one.towerId), officeId: one.officeId }, asked, 'voltageGrade', 'lineId', 'officeId') &&
        (!asked.kpiId || one.code === asked.kpiId) &&
        inDays(one.day, asked.beginDetectDate, asked.endDetectDate) &&
        !(asked.isNew === '1' && superseded(one)),
    )
    .sort((a, b) => b.day.localeCompare(a.day))
}
/**
 * The result fields are compared with the kind's own record, while place and day were settled by
 * `detected`. The latest come first, on which getJckyDetailPage relies.
 */
const recordsBy = (world: World, code: string, asked: Asked) =>
  detected(world, asked)
    .filter(one => one.code === code && fits(one.record, asked, 'result', 'ifhg', 'conclusion', 'gaugeflag', 'yxjy'))
    .map(one => ({ ...one.record, ...placeNames(world, one.towerId) }))
const listOf =
  (code: string, status: string): Handler =>
  (asked, world) => {
    // This kind's list names its days differently; they are renamed to what `detected` reads.
    const days: Asked =
      code === 'GPJDDZCL' ? { beginDetectDate: asked.examineTimeStart, endDetectDate: asked.examineTimeEnd } : {}
    return page(recordsBy(world, code, { ...asked, ...days }), asked.pageNo, asked.pageSize, status)
  }

export const answers: Answers = {
  'GET /olvuXjKpiTask/getSumData'(asked, world) {
    const { ywc, wwc } = progress(tasksOf(world, asked))
    return yes({ ywc: String(ywc), wwc: String(wwc) }, '1')
  },
  'GET /olvuXjKpiTask/getYjzDataList': ratesBy('deptId', task => ({ deptName: teamOf(task.deptId)?.name })),
  'GET /olvuXjKpiTask/getXmDataList': ratesBy('kpiId', task => ({ kpiName: kindNames[task.kpiId!] })),
  'GET /olvuXjKpiTask/getXlDataList': ratesBy('lineId', ({ lineName }) => ({ lineName })),
  'POST /olvuXjKpiTask/listForTj'(asked, world, { user }) {
    // The signed-in user replaces a `userId` in the request, so the limit to one's own office
    // follows the session.
    const tasks = tasksOf(world, { ...asked, userId: user!.id })
    const named = tasks.map(task => ({ ...task, executiverName: world.person(task.executiverId)?.empName }))
    return page(named, asked.pageNo, asked.pageSize)
  },

  'GET /olvuDetectionTj/getAllSumData'(asked, world) {
    const found = detected(world, asked)
    // The filters for detections are renamed to those that tasks are filtered by, so both rates
    // cover the same line, station and days.
    const { lineId, officeId: deptId, beginDetectDate: beginCreateDate, endDetectDate: endCreateDate } = asked
    return yes({
      jcrwwcl: progress(tasksOf(world, { lineId, deptId, beginCreateDate, endCreateDate })).wcl,
      jchgl: percent(found.filter(one => !one.failed).length, found.length),
      jcSumNum: found.length,
    })
  },
  'GET /olvuDetectionTj/getAllData'(asked, world) {
    const counted = rows.map(([code, { key, counts }]) => {
      // Each counter is a search with the kind's key set to one value: for HWJC, `conclusion` '1'
      // gives `zcsl`, '2' gives `ybsl`. A value sent for that key is overridden.
      const count = (value: string) => recordsBy(world, code, { ...asked, [key]: value }).length
      return [code, Object.fromEntries(Object.entries(counts).map(([name, value]) => [name, count(value)]))]
    })
    return yes(Object.fromEntries(counted), '1')
  },
  ...Object.fromEntries(
    rows.flatMap(([code, { list }]) => (list ? [[`POST /olvuDetectionTj/${list}List`, listOf(code, '0')]] : [])),
  ),
  'GET /olvuDetectionJcky/getJckyrecordDetailPage': listOf('JKJC', '1'),
  // the entries that were measured in those days, each with its latest values
  'GET /olvuDetectionJcky/getJckyDetailPage'(asked, world) {
    // `ifhg` is emptied here and applied to the latest record afterwards. Filtering by it at once
    // would list an entry as passed for an older record although its latest one failed.
    const measured = recordsBy(world, 'JKJC', { ...asked, ifhg: '' })
    const entries = crossings(world).flatMap(entry => {
      const latest = measured.find(record => fits(record, { jckyid: entry.id }, 'jckyid'))
      return latest && fits(latest, asked, 'ifhg') ? { ...latest, ...namedEntry(world, entry) } : []
    })
    return page(entries, asked.pageNo, asked.pageSize, '1')
  },
}
