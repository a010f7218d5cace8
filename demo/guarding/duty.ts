/*
 * Shows guards their days on duty and takes their sign-ins and photos. A day id starts with the id
 * of a point, which leads to the task and its rules. Signing in goes through createDunDianRecord,
 * which checks the time and the distance and returns a record id; photos are then uploaded under
 * that id. The points and tasks come from the office's handlers through the guarding store. Robot
 * records are not stored but worked out from the standing positions at each request.
 */
import { type Answers, no, yes } from '../answers'
import { toDoCounts } from '../home/home'
import { addMenus } from '../menus'
import { pictureTypes } from '../session/uploads'
import { type World } from '../world'
import { dayOf, daysOf, guarding, type Point, ranges, rules, themes } from './store'
import { standing } from './robots'

addMenus('蹲守看护', 1450, ['我的蹲守', 'dunShouList'], ['机器人蹲守记录', 'dunShouForm'])

toDoCounts.dunshouNum = (world, me) => daysOf(world, me, dayOf()).length

/**
 * The Swedish locale gives 24-hour times with leading zeros, so they can be compared as strings.
 */
const clock = () => new Date().toLocaleTimeString('sv')
/**
 * A day id is the point's id, then @ and more; the part before the @ is enough to find the point,
 * and a bare point id works too.
 */
const pointOf = (world: World, dayId = '') => guarding(world).points.find(point => point.id === dayId.split('@')[0])
/** Whether a phone is as near to the point as the office demands of its guard. */
function isInRange(world: World, { towerId, dundianRange }: Point, latitude: unknown, longitude: unknown) {
  // parseInt reads the metres from the front of the label, so a label starting with 200 allows up
  // to 200, inclusive. A range not in the list gives NaN, and as no distance is <= NaN, every
  // phone counts as out of range.
  const range = ranges.find(({ value }) => value === dundianRange)?.label ?? ''
  return world.metresTo(towerId, latitude, longitude) <= parseInt(range)
}

pictureTypes.dspz = (path, { opid }, world) => {
  const record = guarding(world).records.find(one => one.id === opid)
  // The sign-in has to exist first, since the photo is attached to its record.
  if (!record) return { status: '9', flag: '没有对应的蹲守记录，上传失败' }
  const id = world.newId()
  record.picList.push({ id, filepath: path.slice(1) })
  return id
}

/** The guard's side: his days, their windows, his sign-ins and photos. */
export const answers: Answers = {
  'POST /dunshou/getMyDunShouList'({ userId, currentPage, pageNum, locationDateStr }, world) {
    const person = world.person(userId)
    if (!person || !locationDateStr) return no('参数错误')
    // Page 2 with a pageNum of 10 starts at 10 and takes the days up to 19.
    const from = (Number(currentPage) - 1) * Number(pageNum)
    const t = daysOf(world, person, locationDateStr).slice(from, from + Number(pageNum))
    return t.length ? yes(t) : { status: '0' }
  },
  'GET /dunshou/getDuanDianThemeInfo'({ id }, world) {
    const theme = themes.find(one => one.id === id)
    const task = guarding(world).tasks.find(one => one.themeId === id)
    const time = (day?: string) => day && `${day} 08:00:00`
    return theme && { ...theme, planStart: time(task?.taskStartStr), planEnd: time(task?.taskEndStr) }
  },
  'POST /dunshou/getDunShouGuiZeInfo'({ id }, world) {
    const task = guarding(world).tasks.find(one => one.id === pointOf(world, id)?.taskId)
    return yes(rules.filter(rule => task?.ruleIds.includes(rule.id)))
  },
  'GET /dunshou/getCurrenTime': ({ type }) =>
    type === '1' ? dayOf().replaceAll('-', '') : clock().replaceAll(':', ''),
  'POST /dunshou/getDunDianRecord': ({ ruleId, dayId }, world) =>
    yes(guarding(world).records.filter(record => record.ruleId === ruleId && record.dayId === dayId)),
  'GET /dunshou/findSign'({ locationId, jdGps, wdGps }, world) {
    const point = pointOf(world, locationId)
    // Being too far away is not an error here: the guard just gets no places to sign in at.
    if (!point || !isInRange(world, point, wdGps, jdGps)) return yes([])
    const tower = world.tower(point.towerId)!
    const beside = (name: string, east: number) => ({
      name: `${tower.towerNo}号塔${name}`,
      jdGps: (Number(tower.jdgps) + east).toFixed(6),
      wdGps: tower.wdgps,
    })
    // The two places lie 0.0004 degrees west and east of the tower at the same latitude: longitude
    // 117.120000 gives 117.119600 and 117.120400.
    return yes([beside('小号侧', -0.0004), beside('大号侧', 0.0004)])
  },
  'POST /dunshou/createDunDianRecord'(asked, world) {
    const { ruleId, dayId, userId, position = '', recordJdBaidu, recordWdBaidu, weather, remarks = '' } = asked
    const needed = ['taskId', 'locationId', 'unitId', 'recordJdBaidu', 'recordWdBaidu', 'jdGps', 'wdGps', 'weather']
    const rule = rules.find(one => one.id === ruleId)
    const point = pointOf(world, dayId)
    if (!rule || !point || needed.some(name => !asked[name])) return no('参数不完整')
    // Both ends of the window are allowed. Time is checked before distance, so a sign-in that
    // fails both is answered with code 1, not 2.
    if (clock() < rule.startTime || clock() > rule.endTime) return no('不在该规则的签到时间内', '1')
    if (!isInRange(world, point, recordWdBaidu, recordJdBaidu)) return no('您已超出签到范围', '2')
    const id = world.newId()
    // picList starts empty and is filled by the dspz uploads, which find the record by the id
    // returned below.
    guarding(world).records.unshift({
      id,
      ruleId,
      dayId,
      userId,
      position,
      recordJdBaidu,
      recordWdBaidu,
      weather,
      remarks,
      createDate: `${dayOf()} ${clock()}`,
      picList: [],
    })
    return yes(id)
  },
  // a bare list; the day of the month comes without a zero
  'POST /dunshou/OlvuDunshouRobotRecordList'({ userId, warnDateStr = '' }, world) {
    const [year, month, date] = warnDateStr.split('-')
    // Padding the day makes the string sort by date: 2024-05-3 becomes 2024-05-03.
    const day = `${year}-${month}-${date?.padStart(2, '0')}`
    if (!world.person(userId)) return []
    const timeOf = (at: number) => `${day} 0${at + 1}:20:00`
    // Position 0 reports at 01:20:00 and position 1 at 02:20:00. Times still to come are left out,
    // so a future day is empty and today's list grows; ids built from day and position stay the
    // same between requests. Odd positions report machinery, even ones a routine photo.
    return standing(world).flatMap((position, at) =>
      position.robot && timeOf(at) <= `${dayOf()} ${clock()}`
        ? {
            id: `robot-record-${day}-${at}`,
            robotName: position.robot.name,
            locationName: position.towerName,
            warnDate: timeOf(at),
            warnTypeStr: at % 2 ? '大型机械靠近' : '例行拍照',
            remarks: at % 2 ? '吊车进入保护区，已语音驱离' : '现场正常',
          }
        : [],
    )
  },
}
