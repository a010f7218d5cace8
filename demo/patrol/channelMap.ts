/*
 * Answers what the patrol map asks for: towers near a point, the data of a tower, open dangers,
 * drawn areas and routes, and how many channels were patrolled in a period. It stores no visits
 * itself but reads those of tower and channel patrol, so a check-in shows on the next request.
 * `towersAround` serves both the tower layer and the danger layer. The figures by office or line
 * are counted from `channelVisits` for a current period and are fixed for a past one.
 */
import { type Answers, yes } from '../answers'
import { channels, channelVisits } from './channel'
import { dangers, shown } from '../risk/dangers'
import { addMenus } from '../menus'
import { byDistance, now, rules, visits } from './patrol'
import { part, teams, type Tower, type World } from '../world'

addMenus('看板', 820, ['通道分析', 'tongdaoAnaylze'])
type Channel = ReturnType<typeof channels>[number]
/**
 * The id has to belong to one of `teams`; there is no fallback for another.
 */
const officeName = (id: string) => Object.values(teams).find(team => team.id === id)!.name

/** How far around a point the map shows towers; the range of channel patrol is a setting of its own. */
const range = { usual: 1500, channel: 2500 }
/** Towers near a point, in their order along each line. */
export function towersAround(world: World, latitude: string, longitude: string, metres: number) {
  // This list is sorted by distance, so only its ids are used, and the towers are picked again
  // from `world.towers` to keep their order along the lines.
  const near = byDistance(world, latitude, longitude).filter(one => one.metres < metres)
  const ids = new Set(near.map(({ tower }) => tower.id))
  return world.towers.filter(tower => ids.has(tower.id)).map(tower => ({ ...tower, canzxxs: patrolled(world, tower) }))
}
/**
 * A visit counts whatever its day and whether or not it is finished.
 */
const patrolled = (world: World, { id }: Tower) => (visits(world).some(visit => visit.towerId === id) ? '1' : undefined)

/**
 * Steps are longitude and latitude in degrees from one tower. From a tower at 117.1 and 36.2, the
 * step [0.006, 0.003] becomes '117.10600,36.20300'. Points are joined with '-', so coordinates
 * have to stay positive to be told apart.
 */
const around = (world: World, step: [number, number][]) => {
  const { jdgps, wdgps } = world.tower('l-qd-004')!
  return step.map(([x, y]) => `${(Number(jdgps) + x).toFixed(5)},${(Number(wdgps) + y).toFixed(5)}`).join('-')
}
/** Special areas and recorded routes. */
const placemarks = part(world =>
  [
    {
      type: '1',
      name: '泉东线毛竹区',
      polygonClass: 1,
      polyStyleColor: '#2e9e4f',
      lineStyleWidth: 2,
      points: [
        [0, 0.002],
        [0.006, 0.003],
        [0.007, 0.006],
        [0.001, 0.007],
      ] as [number, number][],
    },
    {
      type: '2',
      name: '检修便道',
      polylineClass: 1,
      lineStyleColor: '#7a4bc2',
      lineStyleWidth: 4,
      points: [
        [-0.006, -0.006],
        [-0.002, -0.003],
        [0.003, -0.004],
        [0.009, -0.002],
      ] as [number, number][],
    },
  ].map(({ points, ...mark }, index) => ({
    ...mark,
    id: `pm-${index + 1}`,
    pointNums: points.length,
    pointsArray: around(world, points),
  })),
)

/**
 * Describes a tower by its latest visit, which is the last match because visits are stored oldest
 * first. Without a visit it falls back to a default person and time and reads as finished. Visits
 * made here are added to a base of 22, so two of them give 24.
 */
function towerData(world: World, id: string) {
  const tower = world.tower(id)!
  const visit = visits(world).findLast(one => one.towerId === id)
  const person = world.person(visit?.userid ?? 'u-liwei')!
  return {
    id,
    towername: tower.towerName,
    towerno: tower.towerNo,
    lineName: tower.lineName,
    jdgps: tower.jdgps,
    wdgps: tower.wdgps,
    towermodel: tower.towerProp === '2' ? 'SJ32-24' : 'ZB21-36',
    towertexture: '角钢塔',
    towernature: tower.towerProp === '2' ? '耐张' : '直线',
    practicalheight: '36',
    wholeheight: '48.5',
    isDanger: dangers(world).some(danger => danger.recordTower === id && danger.taskDefinitionKey !== 'ybh')
      ? '1'
      : '0',
    optime: visit?.intime ?? '2026-12-18 09:20:00',
    username: person.empName,
    unitName: person.office.name,
    moblieno: person.mobileNumber,
    status: visit?.opstatus === '1' ? '巡视中' : '已完成',
    wxjts: visit ? 0 : 8,
    avgzq: 15,
    xscs: 22 + visits(world).filter(one => one.towerId === id).length,
  }
}

/** The channel patrol map: towers, dangers, areas and routes. */
export const answers: Answers = {
  'GET /map/chooseSignTower': ({ latitudeBaidu, longitudeBaidu, tdkhFlag, taskFlag }, world) => {
    // without a flag it is asked where one may check in
    const ofTower = taskFlag ? range.usual : rules.metres
    // The channel flag wins over the task flag: 2500 m with it, else 1500 m for a task, else the
    // 500 m of the check-in.
    const metres = tdkhFlag ? range.channel : ofTower
    return { t: towersAround(world, latitudeBaidu, longitudeBaidu, metres) }
  },
  'GET /bas/getTowerDataForMap': ({ id }, world) =>
    [id, ...world.tower(id)!.ttshIds.split(',').filter(Boolean)].map(circuit => towerData(world, circuit)),
  'GET /bas/getTowerAndLine': ({ towerName, towerNo, lineId }, world) => {
    // A known line id settles the request, and the tower's name and number are then not looked at.
    const line = world.lines.find(one => one.id === lineId)
    if (line)
      return { towers: line.towers, line: { id: line.id, lineName: line.name, voltageGrade: line.voltageGrade } }
    const found = world.towers.filter(
      tower => tower.towerName.includes(towerName) && (!towerNo || tower.towerNo.includes(towerNo)),
    )
    // The limit of 50 is for the search only; a line found by its id comes with all its towers.
    return { towers: found.slice(0, 50) }
  },
  'GET /map/getMapDangermark': ({ lng, lat }, world) => {
    // A danger is placed by its tower, so the towers in reach are found first and the dangers
    // picked by them.
    const near = new Set(towersAround(world, lat, lng, 5000).map(tower => tower.id))
    const open = dangers(world).filter(danger => danger.taskDefinitionKey !== 'ybh' && near.has(danger.recordTower))
    return yes(
      open.map(danger => {
        const tower = world.tower(danger.recordTower)!
        // beside the tower, or one would hide the other
        const recordJdGps = String(Number(tower.jdgps) + 0.0008)
        return { ...shown(world, danger), recordJdGps, recordWdGps: tower.wdgps }
      }),
    )
  },
  'GET /map/getMapPlacemark': (_params, world) => yes(placemarks(world)),

  'GET /xunshi/tongdaoAnaylzeData': ({ tongjiType, lineName = '', monthStr, startDateStr, endDateStr }, world) => {
    // '2026-3' becomes '2026-03', as it has to match the start of a day; '2026-12' stays as it is.
    const month = monthStr?.replace(/-(\d)$/, '-0$1')
    const inPeriod = (day: string) => (month ? day.startsWith(month) : day >= startDateStr && day <= endDateStr)
    // Channel ids in a set, so a channel patrolled five times in the period counts once.
    const done = new Set(
      channelVisits(world).flatMap(visit => (inPeriod(visit.intime.slice(0, 10)) ? visit.channelId : [])),
    )
    const past = month ? month < now().slice(0, 7) : endDateStr < now().slice(0, 10)
    const nameOf = (one: Channel) => (tongjiType === '1' ? officeName(one.officeId) : one.lineName)
    // `lineName` filters whatever `nameOf` gives, so with type '1' it is matched against office
    // names.
    return [...new Set(channels(world).map(nameOf))]
      .filter(name => name.includes(lineName))
      .map(name => {
        const group = channels(world).filter(channel => nameOf(channel) === name)
        // A past period shows all channels but one as finished: a group of 8 gives 7, whatever
        // `done` holds.
        const finishNum = past ? group.length - 1 : group.filter(one => done.has(one.id)).length
        return { name, totalNum: group.length, finishNum }
      })
  },
}
