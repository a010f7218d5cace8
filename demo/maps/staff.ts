/*
 * Tells where staff are and which way they have come, from one roster per world that joins the
 * company's own people, local helpers and invented staff of other cities. Each person has a list
 * of fixes, oldest first, whose last entry counts as the current position. An uploaded position is
 * added to that list, so the staff lists and the person's way change together. Whether somebody
 * counts as online depends on the roster and on the sessions open at that moment.
 */
import type { Staff } from '@/domain/maps/staff'
import { type Answers, no, replacing, yes } from '../answers'
import { now } from '../patrol/patrol'
import { part, teams, type World } from '../world'

type Params = Record<string, string | undefined>
/**
 * `way` is in order of time and may be empty. `company.officeId` is the team inside the company;
 * unit filters accept either id.
 */
type Located = Staff & { company: { id: string; officeId: string }; online: boolean; way: Fix[] }
type Fix = { jdgps: string; wdgps: string; dwsj: string }

/**
 * `at` is longitude, then latitude. The first city must stay first: its people come from the world
 * and `helpers`, so the invented staff start from the second.
 */
const cities = [
  { id: 'c-jn', name: '泉城供电公司', at: [117.05, 36.66] },
  { id: 'c-0', name: '海滨供电公司', at: [118.75, 35.45] },
  { id: 'c-1', name: '岱岳供电公司', at: [117.1, 36.1] },
  { id: 'c-2', name: '鸢都供电公司', at: [118.7, 36.7] },
  { id: 'c-3', name: '运河供电公司', at: [116.55, 35.4] },
  { id: 'c-4', name: '黄河口供电公司', at: [118.5, 37.45] },
]

/** The time so many minutes ago. */
const ago = (minutes: number) =>
  new Date(Date.parse(`${now()}Z`) - minutes * 60_000).toISOString().slice(0, 19).replace('T', ' ')

/** The last two hours or so of somebody who has walked beside a line up to that tower. */
function wayTo(world: World, towerId: string): Fix[] {
  // Takes up to nine towers ending at the given one: for order 12 the slice is 3 to 12, and near
  // the start of a line it is simply shorter.
  const { lineId, orders } = world.tower(towerId)!
  const towers = world.lines.find(line => line.id === lineId)!.towers.slice(Math.max(0, orders - 9), orders)
  // Each fix lies 0.0025 or 0.0031 degrees south of its tower in turn, so the way zigzags beside
  // the line. With nine towers the first fix is 126 minutes old and the last one 14.
  return towers.map(({ jdgps, wdgps }, at) => ({
    jdgps,
    wdgps: (Number(wdgps) - 0.0025 - (at % 2) * 0.0006).toFixed(6),
    dwsj: ago((towers.length - at) * 14),
  }))
}

/** Where the company's own people are; the others have sent no fix yet. */
const posted: Record<string, [tower: string, online: boolean]> = {
  'u-liwei': ['l-qd-009', true],
  'u-wangfang': ['l-qd-016', true],
  'u-zhaolei': ['l-ds-012', true],
  'u-chenfei': ['l-tq-250', true],
  'u-zhouqiang': ['l-qd-030', false],
}
/** Local guards (1) and people from the villages (2), who walk the lines without an account here. */
const helpers: [name: string, userType: 1 | 2, team: string, tower: string, online: boolean][] = [
  ['马国庆', 1, 'o-1', 'l-qd-003', true],
  ['杜秀兰', 2, 'o-1', 'l-qd-005', true],
  ['何长顺', 1, 'o-1', 'l-tq-240', false],
  ['宋春来', 2, 'o-1', 'l-qd-040', false],
  ['孟宪河', 1, 'o-2', 'l-ds-030', true],
  ['田桂英', 2, 'o-2', 'l-ds-045', false],
]
/**
 * Indexed by `userType`, so the order matters: 1 must stay the local guard and 2 the villager.
 */
const posts = [
  { positionId: '16', positionName: '巡视员' },
  { positionId: '20', positionName: '属地护线员' },
  { positionId: '30', positionName: '群众护线员' },
]

/** Everybody in the province who carries the client, with the way he has come today. */
export const roster = part((world): Located[] => {
  // Somebody without a tower gets an empty way and no `xxdz`, which later leaves his coordinates
  // and time undefined.
  const at = (towerId?: string) =>
    towerId ? { way: wayTo(world, towerId), xxdz: `${world.tower(towerId)!.towerName}附近` } : { way: [] }
  const own = world.people.map(({ id, empName, mobileNumber, positionId, positionName, companyId, office }) => {
    // People who are not in `posted` get no tower and count as offline until they log in.
    const [towerId, online = false] = posted[id] ?? []
    const company = { id: companyId, officeId: office.id }
    return { id, empName, mobileNumber, positionId, positionName, userType: 0, company, online, ...at(towerId) }
  })
  const local = helpers.map(([empName, userType, officeId, towerId, online], index) => ({
    id: `h-${index + 1}`,
    empName,
    mobileNumber: `1390531${2001 + index}`,
    ...posts[userType],
    political: '群众',
    userType,
    company: { id: 'c-jn', officeId },
    online,
    ...at(towerId),
  }))
  // `city` counts from 0 after the first city is cut off and also picks the surname, so five
  // cities need five characters; a further city without one would produce names beginning with
  // 'undefined'.
  const elsewhere = cities.slice(1).flatMap(({ id, name, at: [lng, lat] }, city) =>
    ['建军', '海涛', '丽娟', '永强'].map((given, index) => ({
      id: `${id}-${index}`,
      empName: '林郑冯韩曹'[city] + given,
      mobileNumber: `137053${city}300${index}`,
      ...posts[index % 3],
      userType: index % 3,
      company: { id, officeId: `${id}-o` },
      online: index < 3,
      xxdz: `${name.replace('供电公司', '市')}郊区`,
      way: [3, 2, 1].map(step => ({
        jdgps: (lng + (index % 2) * 0.3 - step * 0.004).toFixed(6),
        wdgps: (lat + index * 0.13 + (step % 2) * 0.002).toFixed(6),
        dwsj: ago(step * 25),
      })),
    })),
  )
  return [...own, ...local, ...elsewhere]
})

/** The section answers for all teams of its company. */
const inUnit = ({ company }: Located, unitId?: string) =>
  unitId === teams.section.id ? company.id === 'c-jn' : [company.id, company.officeId].includes(unitId!)

function staff(world: World, online: boolean, { unitId, deptIdTemp, shenjiFlag, id }: Params): Staff[] {
  // A person with an open session is online whatever the roster says: 'u-zhouqiang' is seeded as
  // offline but moves to the online list once he logs in.
  const loggedIn = new Set(world.sessions.values())
  return roster(world)
    .filter(one => (one.online || loggedIn.has(one.id)) === online)
    .filter(one => (shenjiFlag ? !id || id.split(',').includes(one.company.id) : inUnit(one, unitId)))
    .filter(one => !deptIdTemp || inUnit(one, deptIdTemp))
    .map(({ way, online: _, ...one }) => {
      // Only the last fix goes into the answer, while `way` and `online` are taken out of the row.
      // With an empty way the position fields are undefined.
      const last = way.at(-1)
      return { ...one, groupId: one.company.id, lontitude: last?.jdgps, latitude: last?.wdgps, dwsj: last?.dwsj }
    })
}
export const onlineStaff = (world: World, params: Params) => staff(world, true, params)

/** Who is where, and where he has been. */
export const answers: Answers = {
  'GET /map/chooseuser': (params, world) =>
    params.unitId || params.shenjiFlag
      ? { ...yes(staff(world, params.type === 'online', params)), params: '1', params1: [0, 1, 2] }
      : no('缺少单位'),
  'GET /map/getUserPositonNums'(params, world) {
    // The same request has two shapes of answer: a bare count when `shenjiFlag` is set, otherwise
    // the offline people themselves.
    const offline = staff(world, false, params)
    return yes(params.shenjiFlag ? { offlineNums: offline.length } : offline)
  },
  'GET /map/getChildrenList': (_params, _world, { user }) =>
    Object.values(teams)
      .filter(team => [team.id, teams.section.id].includes(user!.office.id) && team !== teams.section)
      .map(({ id, name }) => ({ id, name })),
  'GET /bas/findCitysBySheng': () => cities.map(({ id, name }) => ({ id, name })),
  'GET /map/xunjianline': ({ id }, world) => roster(world).find(one => one.id === id)?.way ?? [],
  'POST /Location/uploadimmediately': replacing(({ userid, longitude, latitude, addr }, world, _call, replaced) => {
    // A user who is not in the roster changes nothing here, and the answer comes from `replaced`
    // in either case.
    const person = roster(world).find(one => one.id === userid)
    person?.way.push({ jdgps: longitude, wdgps: latitude, dwsj: now() })
    if (person) person.xxdz = addr
    return replaced()
  }),
}
