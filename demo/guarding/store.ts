/*
 * Keeps the guarding plan and works out from it what a person has to do on a given day. A task
 * carries the dates, the theme and the rules, and its points name the towers and the guards;
 * sign-ins are kept beside them. `daysOf` joins the three kinds of plan data: it walks the points,
 * finds each one's task and drops those outside the dates or meant for others. Days are handled as
 * text throughout, which works because `dayOf` writes year, month and day in sortable order.
 */
import { openProblems } from '../risk/openProblems'
import { dict, extendWorld, part, type Person, type World } from '../world'

extendWorld(world => {
  world.person('u-zhaolei')!.roles.push({ enname: 'khy', dataScope: '8' })
  Object.assign(world.dictionaries, {
    DUNSHOU_TYPE: dict('1:重点杆塔', '2:外破隐患', '3:施工现场'),
    DUNSHOU_LEVEL: dict('1:一级', '2:二级', '3:三级'),
    TASK_TYPE: dict('1:保电', '2:特巡', '3:日常'),
    SHOOT_LIMIT: dict('1:允许', '0:不允许'),
  })
})
export const ranges = dict('1:100米以内', '2:300米以内', '3:500米以内')
export const rules = [
  { id: 'gr-1', ruleName: '全天值守', startTime: '00:00:00', endTime: '23:59:59', shootNum: 2 },
  { id: 'gr-2', ruleName: '早间巡守', startTime: '06:00:00', endTime: '08:00:00', shootNum: 3 },
  { id: 'gr-3', ruleName: '晚间巡守', startTime: '18:00:00', endTime: '20:00:00', shootNum: 3 },
]
export const cars = [
  { id: 'car-1', carNumer: '岱A·12345' },
  { id: 'car-2', carNumer: '岱A·67890' },
]
export const themes = [
  {
    id: 'theme-1',
    themeName: '防外力破坏蹲守',
    simpleTheme:
      '<h3>蹲守要求</h3><p>吊车、泵车进入保护区时，<b>立即制止并上报班长</b>。</p>' +
      '<ul><li>吊臂与导线保持6米以上距离</li><li>每班至少拍摄两张现场照片</li></ul>' +
      '<p><img src="img/photo.jpg" alt=""></p>',
  },
  { id: 'theme-2', themeName: '重要活动保电蹲守', simpleTheme: '<p>活动期间每两小时巡视一次，发现异常立即汇报。</p>' },
]

/**
 * `themeId` and `ruleIds` point into `themes` and `rules`. Both dates are inclusive days as
 * `dayOf` writes them, and an empty end leaves the task open.
 */
export interface GuardingTask {
  id: string
  taskName: string
  themeId: string
  dundianType: string
  dundianLevel: string
  taskType: string
  shootLimit: string
  taskStartStr: string
  taskEndStr: string
  ruleIds: string[]
  companyId: string
  remarks?: string
}
/**
 * `userId` and `players` count alike when `daysOf` asks whose point it is. `objectId` equals
 * `towerId` when the thing guarded is the tower itself.
 */
export interface Point {
  id: string
  taskId: string
  locationName: string
  userId: string
  players: string[]
  dundianRange: string
  dundianType: string
  /** A tower, or a hazard at one. */
  objectId: string
  towerId: string
}
export interface GuardingRecord {
  id: string
  ruleId: string
  /**
   * Point and day in one, as in the `id` that `daysOf` builds: `gp-1@2026-05-20` is point `gp-1`
   * on that day. Both places must keep the same form, or a sign-in no longer finds its day.
   */
  dayId: string
  userId: string
  position: string
  recordJdBaidu: string
  recordWdBaidu: string
  weather: string
  remarks: string
  createDate: string
  picList: { id: string; filepath: string }[]
}

/**
 * The Swedish locale prints local dates as 2026-05-20, so `<` and `>` on these strings follow the
 * calendar. `dayOf(-1)` is the moment 24 hours ago, cut to its day.
 */
export const dayOf = (days = 0) => new Date(Date.now() + days * 86_400_000).toLocaleDateString('sv')
/**
 * A hazard is matched by way of its tower, so one whose tower is unknown falls out.
 */
export const hazardsOn = (world: World, lineId: string) =>
  openProblems(world).hazards.filter(hazard => world.tower(hazard.towerId)?.lineId === lineId)

/** Tasks, points and sign-ins; the office makes the first two, the guards the last. */
export const guarding = part(world => {
  // `from` and `to` count days from today: -10 and 20 make a task that began ten days ago and runs
  // for twenty more.
  const task = (id: string, taskName: string, themeId: string, from: number, to: number): GuardingTask => ({
    id,
    taskName,
    themeId,
    dundianType: '1',
    dundianLevel: '2',
    taskType: '1',
    shootLimit: '1',
    taskStartStr: dayOf(from),
    taskEndStr: dayOf(to),
    ruleIds: rules.map(rule => rule.id),
    companyId: 'c-jn',
  })
  const point = (id: string, taskId: string, towerId: string, userId: string, players: string[] = []): Point => ({
    id,
    taskId,
    locationName: world.tower(towerId)!.towerName,
    userId,
    players,
    dundianRange: '2',
    dundianType: '1',
    objectId: towerId,
    towerId,
  })
  const records: GuardingRecord[] = [
    {
      id: 'sign-in-1',
      ruleId: 'gr-1',
      dayId: `gp-1@${dayOf()}`,
      userId: 'u-zhaolei',
      position: '岱东省泉城市历城区泉东路',
      recordJdBaidu: '117.05',
      recordWdBaidu: '36.66',
      weather: '晴(3°)',
      remarks: '现场吊车已停工',
      createDate: `${dayOf()} 00:10:00`,
      picList: [{ id: 'gpic-1', filepath: 'img/photo.jpg' }],
    },
  ]
  return {
    tasks: [task('gt-1', '泉东线外破蹲守', 'theme-1', -10, 20), task('gt-2', '泰泉I线保电蹲守', 'theme-2', -3, 4)],
    points: [
      point('gp-1', 'gt-1', 'l-qd-001', 'u-zhaolei', ['u-liwei']),
      point('gp-2', 'gt-1', 'l-qd-004', 'u-zhaolei'),
      point('gp-3', 'gt-2', 'l-tq-120', 'u-wangfang'),
    ],
    records,
  }
})

const statuses = { 1: '未开始', 2: '执行中', 3: '已结束' }
/**
 * Gives the key into `statuses`: 2 for today, 1 for a later day, 3 for a past one.
 */
function statusOn(day: string) {
  if (day === dayOf()) return 2
  return day > dayOf() ? 1 : 3
}
/** What a person guards on one day. */
export function daysOf(world: World, { id: userId }: Person, day: string) {
  const { tasks, points } = guarding(world)
  return points.flatMap(point => {
    // Each point must name an existing task, since its dates are read without a check.
    const task = tasks.find(one => one.id === point.taskId)!
    const mine = point.userId === userId || point.players.includes(userId)
    // without dates a task begins at once and does not end
    if (!mine || day < task.taskStartStr || (task.taskEndStr && day > task.taskEndStr)) return []
    const locationStatus = statusOn(day)
    const type = (value: string) => world.dictionaries.DUNSHOU_TYPE.find(one => one.value === value)?.label
    const tower = world.tower(point.towerId)!
    return {
      id: `${point.id}@${day}`,
      locationDate: day,
      locationStatus,
      locationStatusStr: statuses[locationStatus],
      themeId: task.themeId,
      themeName: themes.find(theme => theme.id === task.themeId)?.themeName,
      jdBaidu: tower.longitudeBaidu,
      wdBaidu: tower.latitudeBaidu,
      odl: { id: point.id, locationName: point.locationName, dundianTypeStr: type(point.dundianType) },
      olvuDundianTask: { id: task.id, dundianTypeStr: type(task.dundianType) },
    }
  })
}
