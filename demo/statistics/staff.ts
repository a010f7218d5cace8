/*
 * Answers the statistics screens for attendance, for who had the app open, and for the figures of
 * the whole city. A period travels as text, "yyyy-MM", "yyyy-MM-dd" or "yyyy-MM-dd HH", and its
 * length decides how it is treated. Whether one person had the app open is worked out per period;
 * the counts by hour, day and team add up those answers, and the name lists behind them ask the
 * same question, so names and counts agree. Results for charts go out twice, as row objects in
 * datas and as text columns in mapList. Nothing is stored here.
 */
import type { Answers } from '../answers'
import { clockedDays } from '../attendance/attendance'
import { addMenus } from '../menus'
import { allVisits, chance, dayOf, within } from '../tasks/work'
import { type Person, teams, type World } from '../world'
import { dueTowers, fits, percentOf } from './due'

addMenus('统计', 725, ['出勤率', 'attendanceRate'], ['日开机率', 'dayOpenRate'], ['月开机率', 'monthOpenRate'])
addMenus('全市统计', 810, ['地市巡视', 'diShiXSTongji'], ['地市人员', 'diShiRYTongji'])

/**
 * The batchno of a request is an index into this list, so its order ties an hour's figure to the
 * names listed for it.
 */
const hours = ['08', '10', '12', '14', '16']
/** The days of a month, "yyyy-MM". */
const daysOf = (month: string) =>
  Array.from({ length: 31 }, (_, at) => `${month}-${String(at + 1).padStart(2, '0')}`).filter(
    day => dayOf(new Date(`${day}T12:00`)) === day,
  )
/**
 * Everybody outside the section's office. Counts by role, by team and for the city start from this
 * list.
 */
const staff = (world: World) => world.people.filter(person => person.office.id !== teams.section.id)
/**
 * Leaving out the end makes the start the end too, which is how hadOpen asks about a single hour,
 * day or month.
 */
const visitsOf = (world: World, person: Person, from: string, to = from) =>
  allVisits(world).filter(visit => visit.userid === person.id && within(visit.intime, from, to))

/**
 * Whether a person had the app open in a month, on a day, or in an hour: whoever visited a tower had, and some others.
 * Who had it open in one hour had it open on that day, and in that month.
 */
function hadOpen(world: World, person: Person, time: string): boolean {
  // The "sv" locale writes local time as "yyyy-MM-dd HH:mm:ss", so text cut to equal length
  // compares in order of time. At 09:30, hour 10 of today is still to come and gives false, while
  // today and this month pass.
  if (time > new Date().toLocaleString('sv').slice(0, time.length)) return false
  // Asked at every level, so a visit at an hour that is missing from the list still counts for its
  // day and month.
  if (visitsOf(world, person, time).length) return true
  // An hour has 13 characters and ends the recursion. The draw is keyed on person and hour, and
  // below 0.4 means open.
  if (time.length > 10) return chance(`${person.id} ${time}`) < 0.4
  // A month is split into its days and a day into the five listed hours; one open part is enough.
  const parts = time.length > 7 ? hours.map(hour => `${time} ${hour}`) : daysOf(time)
  return parts.some(part => hadOpen(world, person, part))
}
function opened(world: World, people: Person[], time: string) {
  const count = people.filter(person => hadOpen(world, person, time)).length
  return { total: people.length, count, rate: percentOf(count, people.length) }
}
const userTypes = ['设备主人', '班组长']
/**
 * The comparison becomes 0 or 1 as an index into userTypes, so whoever is not a "班长" counts as an
 * owner.
 */
const ofType = (world: World, userType: string) =>
  staff(world).filter(person => userTypes[Number(person.positionName === '班长')] === userType)
const ofTeam = (world: World, id: string) => staff(world).filter(person => person.office.id === id)

/** Rows as the parallel columns that the charts are drawn from. */
const columns = (rows: unknown[][], count: number) =>
  Array.from({ length: count }, (_, at) => rows.map(row => String(row[at])))

function byTime(world: World, batches: { time: string; name: string; members: object }[]) {
  const rows = batches.map(({ time, name }) => {
    const [owners, leaders] = userTypes.map(type => opened(world, ofType(world, type), time))
    const all = opened(world, staff(world), time)
    // The chart reads these nine values by position, and the 9 given to columns below must match
    // their number. Each position becomes one column of text.
    return [name, owners.count, owners.total, owners.rate, all.rate, all.count, all.total, leaders.total, leaders.count]
  })
  return {
    datas: batches.flatMap(({ time, members }) =>
      userTypes.map(userType => ({ ...members, userType, ...opened(world, ofType(world, userType), time) })),
    ),
    mapList: columns(rows, 9),
  }
}
function byTeam(world: World, time: string) {
  // The section's people are not in staff, so its total is 0 and the filter at the end drops it,
  // as it does a team without people.
  const datas = Object.values(teams)
    .map(({ id, name }) => ({ unitid: id, unitname: name, ...opened(world, ofTeam(world, id), time) }))
    .filter(row => row.total)
  return {
    datas,
    mapList: columns(
      datas.map(row => [row.unitname, row.total, row.count, row.rate]),
      4,
    ),
  }
}
const listed = (world: World, people: Person[], time: string) => ({
  t: people.map(person => ({
    empName: person.empName,
    unitname: person.office.name,
    status: hadOpen(world, person, time) ? '已开机' : '未开机',
  })),
})

/** The demo knows the work of one city; its neighbours' is a share of that. */
const neighbours = ['海滨', '岱岳', '鸢都', '运河', '黄河口'].map(city => `${city}供电公司`)
/**
 * A neighbour gets 0.5 plus 0.6 times its draw: with 50 of our own and a draw of 0.5, that is 50 *
 * 0.8 = 40. The seed holds the period, so each period has its own draws.
 */
const cities = (world: World, own: number, seed: string) => [
  { companyName: world.people[0].companyName, count: own },
  ...neighbours.map(companyName => ({
    companyName,
    count: Math.round(own * (0.5 + 0.6 * chance(`${seed} ${companyName}`))),
  })),
]

export const answers: Answers = {
  'GET /tongji/dutyReportList': ({ startDateStr, endDateStr, officeId, empName = '' }, world) => ({
    list: world.people
      .filter(person => fits(officeId, person.office.id) && person.empName.includes(empName.trim()))
      .map(person => {
        const made = visitsOf(world, person, startDateStr, endDateStr)
        const days = clockedDays(world).filter(
          ({ userId, dateStr }) => userId === person.id && within(dateStr, startDateStr, endDateStr),
        )
        // Days are those clocked in the period. Towers are counted once however often they were
        // visited.
        return {
          empName: person.empName,
          cqts: String(days.length),
          xsgts: new Set(made.map(visit => visit.towerId)).size,
        }
      }),
  }),

  'GET /tongji/map_huxianyuanTimeList': ({ startDateStr }, world) =>
    byTime(
      world,
      hours.map((hour, batchno) => ({
        time: `${startDateStr} ${hour}`,
        name: `${hour}:00`,
        members: { batchno, batchname: `${hour}:00` },
      })),
    ),
  'GET /tongji/map_huxianyuanMonththTimeList': ({ startDateStr }, world) => {
    // Days still to come are left out, so the current month ends today and a later month gives
    // empty columns.
    const past = daysOf(startDateStr.slice(0, 7)).filter(day => day <= dayOf())
    return byTime(
      world,
      past.map(day => ({ time: day, name: day.slice(5), members: { batchdate: day } })),
    )
  },
  'GET /tongji/map_huxianyuanZBFXList': ({ startDateStr }, world) => byTeam(world, startDateStr),
  'GET /tongji/map_huxianyuanZBMList': ({ startDateStr }, world) => byTeam(world, startDateStr.slice(0, 7)),
  'GET /tongji/pophuxian': ({ batchno, userType, startDateLabel }, world) =>
    listed(world, ofType(world, decodeURI(userType)), `${startDateLabel} ${hours[Number(batchno)]}`),
  'GET /tongji/popmhuxian': ({ userType, batchdate }, world) =>
    listed(world, ofType(world, decodeURI(userType)), batchdate),
  'GET /tongji/popzbfx': ({ unitid, batchdate }, world) => listed(world, ofTeam(world, unitid), batchdate),
  'GET /tongji/popzbM': ({ unitid, batchdate }, world) => listed(world, ofTeam(world, unitid), batchdate),

  'GET /tongji/getDiShiXSTongJi': ({ startDateStr }, world) => {
    const month = startDateStr.slice(0, 7)
    const due = dueTowers(world, ['periodic'], month)
    const datas = cities(world, due.filter(one => one.reached).length, month).map(({ companyName, count }) => {
      // A neighbour's count can exceed the towers due here: 100 reached and a draw of 0.9 make
      // 104. Raising the total to 104 as well keeps the rate from passing 100%.
      const zgts = Math.max(count, due.length)
      return { companyName, zgts, yxsgts: count, gtddl: percentOf(count, zgts) }
    })
    return {
      datas,
      mapList: columns(
        datas.map(row => [row.companyName, row.zgts, row.yxsgts, row.gtddl]),
        4,
      ),
    }
  },
  'GET /tongji/getDiShiRYTongJi': ({ sbsj }, world) => {
    const datas = cities(world, opened(world, staff(world), sbsj).count, sbsj)
    return {
      datas,
      mapList: columns(
        datas.map(row => [row.companyName, row.count]),
        2,
      ),
    }
  },
}
