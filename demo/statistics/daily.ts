/*
 * Answers the daily and tower analyses from the same due towers, counted by reachedRows or listed
 * by towerRow. The daily reports go through ofMonth, which takes the kinds of work behind major,
 * the whole month of a day and one kind of team. The tower reports go through ofDays, which keeps
 * the asked days, takes all three kinds of work and treats each further condition as optional.
 */
import { type Answers, type Handler, yes } from '../answers'
import { addMenus } from '../menus'
import { allVisits, type Kind, within } from '../tasks/work'
import { dict, extendWorld, teams, type World } from '../world'
import { dueTowers, fits, type Grouping, reachedRows, sectionOf, towerRow } from './due'

addMenus('统计', 705, ['日常分析', 'dailyAnaylze'])
addMenus('统计', 720, ['杆塔分析', 'towerAnaylze'])
// An existing banzhu_type is kept, as ??= fills in just a missing one.
extendWorld(world => {
  world.dictionaries.banzhu_type ??= dict('0:专业', '1:属地', '2:群众')
})

/** The second team is a territorial one, the others are professional. */
const teamKind = (officeId: string) => (officeId === teams.second.id ? '1' : '0')
/**
 * A major other than 1 or 2 finds no kinds and so yields no towers.
 */
const kindsOf: Record<string, Kind[]> = { 1: ['periodic'], 2: ['special', 'supervision'] }
/**
 * The kind of team is compared strictly: an empty bzType matches no team, unlike the conditions
 * that go through fits.
 */
const ofMonth = (world: World, major: string, day: string, bzType: string) =>
  dueTowers(world, kindsOf[major] ?? [], day.slice(0, 7)).filter(due => teamKind(due.officeId) === bzType)

/**
 * The table rows keep the percent sign and carry jgid as unitid; the chart gets bare figures with
 * two decimals.
 */
const byTeam =
  (major: string): Handler =>
  ({ startDateStr, bzType }, world) => {
    const rows = reachedRows(ofMonth(world, major, startDateStr, bzType), 'office')
    return {
      datas: rows.map(({ jgid, ...row }) => ({ ...row, unitid: jgid })),
      chartDatas: { unitname: rows.map(row => row.unitname), gtddl: rows.map(row => parseFloat(row.gtddl).toFixed(2)) },
    }
  }
/**
 * Setting unitname to undefined after the spread removes the team name from the row once it is
 * written as JSON.
 */
const bySection =
  (major: string): Handler =>
  ({ startDateStr, bzType }, world) => ({
    list: reachedRows(ofMonth(world, major, startDateStr, bzType), 'section').map(row => ({
      ...row,
      unitname: undefined,
    })),
  })

const ofDays = (
  { startDateStr, endDateStr, shudihuaType, voltageGrade, deptId, lineId }: Record<string, string>,
  world: World,
) =>
  dueTowers(world, ['periodic', 'special', 'supervision'], startDateStr, endDateStr).filter(
    ({ line, officeId }) =>
      fits(shudihuaType, teamKind(officeId)) &&
      fits(voltageGrade, line.voltageGrade) &&
      fits(deptId, officeId) &&
      fits(lineId, line.id),
  )
/**
 * Wraps the rows in t and renames jgid to deptId, whatever the grouping.
 */
const towersBy =
  (by: Grouping): Handler =>
  (asked, world) => ({ t: reachedRows(ofDays(asked, world), by).map(({ jgid, ...row }) => ({ ...row, deptId: jgid })) })

/**
 * In towerRecordList a pageType of '1' lists reached towers and another value the unreached;
 * xunshiForWeiXun needs an exact deptId but can do without a qdid.
 */
export const answers: Answers = {
  'GET /tongji/inspAnsUnitZYDXZList': byTeam('1'),
  'GET /tongji/inspAnsUnitZXDXZList': byTeam('2'),
  'GET /tongji/inspAnsZYDXZList': bySection('1'),
  'GET /tongji/inspAnsZXDXZList': bySection('2'),
  'GET /tongji/xunshiForWeiXun': ({ major, deptId, qdid, shudihuaType, startDateStr }, world) =>
    ofMonth(world, major, startDateStr, shudihuaType)
      .filter(due => !due.reached && due.officeId === deptId && fits(qdid, sectionOf(due.tower).id))
      .map(towerRow),
  'GET /tongji/countOpByDayForBanZu': ({ major, intimeStr, outtimeStr }, world) => {
    // Counts visits, not towers, and does not look at opstatus; each goes to the office of the
    // person who made it.
    const made = allVisits(world).filter(visit => visit.major === major && within(visit.intime, intimeStr, outtimeStr))
    return [teams.first, teams.second].map(({ id, name }) => ({
      unitname: name,
      count: made.filter(visit => world.person(visit.userid)?.office.id === id).length,
    }))
  },

  'GET /tongji/basCInspAnsListByOffice': towersBy('office'),
  'GET /tongji/basCInspAnsListByLine': towersBy('line'),
  'GET /tongji/basCInspAnsListBySection': towersBy('section'),
  'GET /tongji/towerRecordList': (asked, world) =>
    yes(
      ofDays(asked, world)
        .filter(due => due.reached === (asked.pageType === '1'))
        .map(towerRow),
    ),
}
