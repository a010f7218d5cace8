/*
 * Keeps two kinds of health records: daily reports, a list with many for each person, and base
 * records, a map with one for each user id. Reports are written by their owner alone, while a base
 * record can also be saved by someone else who brings a review status. A refused save answers an
 * empty object; a successful one carries its message in `t`.
 */
import { daysFrom, formatDay } from '../../src/core/dates'
import { type Answers, page } from '../answers'
import { addCodes } from '../codes'
import { addMenus } from '../menus'
import { dict, extendWorld, part, type World } from '../world'

addMenus(
  '员工服务',
  1670,
  ['健康上报', 'dayReport'],
  ['健康上报记录', 'sysUserHealthDayList'],
  ['入场申请', 'enterApply'],
)
addMenus('员工管理', 1675, ['入场审核', 'examine'])
addCodes('入场二维码', world => world.people.map(({ id, empName }) => [id, empName]))

extendWorld(({ dictionaries }) =>
  Object.assign(dictionaries, {
    HEALTH_STATUS: dict('1:健康', '2:发热', '3:咳嗽', '4:其他不适'),
    TAKE_STEPS: dict('0:无', '1:居家观察', '2:就诊'),
    IN_TRAFFIC: dict('1:自驾', '2:单位车辆', '3:火车', '4:长途客车'),
    sex: dict('1:男', '2:女'),
    USER_TYPE: dict('1:本单位员工', '2:外协人员'),
    HEALTH_TYPE: dict('1:正常', '2:重点关注'),
    SHENHE_STATUS: dict('0:待审核', '1:通过', '2:不通过'),
  }),
)

/**
 * Only these members are copied from a submitted report, so a new form field has to be added here
 * to be kept. The spellings are the keys of the request.
 */
const dayMembers =
  'healthStatus upTemperature dowmTemperature takeSteps destinationAddress trafficType travelTogether travelTogetherHealth liveTogether liveTogetherHealth remark address communityAddress communityUser communityReport isolatedRemarks seeRemarks'.split(
    ' ',
  )
/** These come with one encoding more than the form's. */
const encoded =
  'destinationAddress travelTogether liveTogether remark address communityAddress communityUser isolatedRemarks seeRemarks'.split(
    ' ',
  )
type Stored = Record<string, string>
const dayBefore = (days: number) => formatDay(daysFrom(new Date(), -days))
/**
 * The reports cover the three days before today, so nobody has one for today at the start.
 */
export const dayReports = part((world): Stored[] =>
  world.people.flatMap(({ id: userId }) =>
    [1, 2, 3].map(days => ({
      id: `health-${userId}-${days}`,
      userId,
      createDateStr: dayBefore(days),
      healthStatus: '1',
      upTemperature: '36.4',
      dowmTemperature: '36.6',
      liveTogether: '配偶',
      liveTogetherHealth: '1',
      communityReport: '1',
      address: '济南市历下区',
    })),
  ),
)
/**
 * `filter` makes a new array, so sorting leaves the stored list as it is. Comparing as text puts
 * the newest first as long as dates are written year first with padded digits.
 */
const reportsOf = (world: World, userId: string) =>
  dayReports(world)
    .filter(report => report.userId === userId)
    .sort((a, b) => b.createDateStr.localeCompare(a.createDateStr))

export const baseRecords = part(
  () =>
    new Map<string, Stored>([
      [
        'u-liwei',
        {
          id: 'base-1',
          inTimeStr: '2026-12-20',
          sex: '1',
          userType: '1',
          healthStatus: '1',
          healthType: '1',
          beforeInFever: '0',
          beforeInInfected: '0',
          inTraffic: '2',
          shenheStatus: '0',
        },
      ],
    ]),
)

export const answers: Answers = {
  // today's report, if there is one
  'GET /sysUserHealth/getUserDayHealthByUserId': ({ userId }, world) => ({
    t: reportsOf(world, userId).find(one => one.createDateStr === dayBefore(0)),
  }),
  'GET /sysUserHealth/getUserHealthById': ({ id }, world) => ({
    t: dayReports(world).find(report => report.id === id),
  }),
  'GET /sysUserHealth/getUserHealthDay': ({ userId, createDateStr }, world) => ({
    t: reportsOf(world, userId).find(one => one.createDateStr === createDateStr),
  }),
  'GET /sysUserHealth/getUserHealthDayList': ({ userId, pageNo, pageSize }, world) =>
    page(reportsOf(world, userId), pageNo, pageSize),
  'POST /sysUserHealth/saveSysUserHealthDay': (asked, world, { user }) => {
    const { id, userId, createDateStr, healthStatus, liveTogether, liveTogetherHealth } = asked
    if (userId !== user!.id || !createDateStr || !healthStatus || !liveTogether || !liveTogetherHealth) return {}
    // The members in `encoded` are decoded once more, as from `%E5%AE%B6` to 家; a malformed
    // sequence throws. Absent members become empty strings, so saving again clears what was not
    // sent.
    const values = Object.fromEntries(
      dayMembers.map(name => [name, encoded.includes(name) ? decodeURI(asked[name] ?? '') : (asked[name] ?? '')]),
    )
    const known = dayReports(world).find(report => report.id === id && report.userId === userId)
    // An id that matches none of the user's reports is refused; only a request without an id adds
    // a report.
    if (id && !known) return {}
    if (known) Object.assign(known, values, { createDateStr })
    else dayReports(world).push({ id: world.newId(), userId, createDateStr, ...values })
    return { t: '上报成功！' }
  },

  'GET /sysUserHealth/getUserHealthByUserId': ({ userId }, world) => {
    // The user's id and name are not part of the stored record and are added on reading.
    const record = baseRecords(world).get(userId)
    return { t: record && { ...record, userId, userName: world.person(userId)?.empName } }
  },
  'POST /sysUserHealth/saveSysUserHealth': ({ userId, id, ...values }, world, { user }) => {
    const own = user!.id === userId
    // The person must exist, and whoever saves another's record has to send a `shenheStatus`.
    if (!world.person(userId) || (!own && !values.shenheStatus)) return {}
    const known = baseRecords(world).get(userId)
    // who changes his record has to be reviewed again
    const shenheStatus = own ? '0' : values.shenheStatus
    // The order of the spreads matters: sent values replace known ones, but the id and status come
    // last. A person who sends status '1' for himself still ends with '0', and a known record
    // keeps its id.
    baseRecords(world).set(userId, { ...known, ...values, id: known?.id ?? (id || world.newId()), shenheStatus })
    return { t: '提交成功！' }
  },
}
