/*
 * Answers the requests of the fixed wing pilots: a route file for a stretch of line, the flight
 * records, and the lists of people and aircraft to choose from. Uploading a record ties it to a
 * day plan and marks the towers flown over as done in that plan. Lists go out through counted,
 * which puts the count beside the page.
 */
import type { WingRecord } from '@/modules/uavpatrol/fixedWing/requests'
import { type Answers, no, page, yes } from '../answers'
import { dayPlan } from '../dayplanpatrol/plans'
import { now } from '../patrol/patrol'
import { part } from '../world'

/** The flights of fixed wings, which their pilots write down by hand. */
export const wingRecords = part((): WingRecord[] => [
  {
    id: 'wing-flight-1',
    dayTaskId: 'wing-4',
    startTowerId: 'l-qd-021',
    endTowerId: 'l-qd-030',
    towerSection: '021-030',
    intimeStr: `${now().slice(0, 10)} 08:10:00`,
    outTimeStr: `${now().slice(0, 10)} 08:42:00`,
    flyDistance: '7.2公里',
    inXxdz: '东郊打谷场',
    uavUserName: '高琳,陈飞',
    uavType: '翔鹰V20',
    remark: '027号塔北侧有吊车作业',
    createBy: 'u-gaolin',
    opuserName: '高琳',
  },
])
export const models = ['翔鹰V20', '翔鹰V35', '云雀M4', '云雀M6'].map((name, index) => ({
  id: `model-${index + 1}`,
  name,
}))

/** The page in `t`, and the count of all beside it. */
export function counted(rows: object[], pageNo: string, pageSize: string | number) {
  // Only the inner result of page is used; its list and count are moved to the form these services
  // answer with.
  const { list, count } = page(rows, pageNo, pageSize).t
  return { status: '1', t: list, count }
}
const needed = ['intimeStr', 'outTimeStr', 'flyDistance', 'inXxdz', 'uavUserName', 'towerSection', 'createBy'] as const

export const cloudAnswers: Answers = {
  'GET /autoflight/app/towerParts/getExportRouteList'({ lineId, startOrderNum, endOrderNum }, world, { origin }) {
    // Both ends are included. The order numbers are compared as numbers because as text "10" would
    // come before "9".
    const towers = world.towers.filter(
      tower =>
        tower.lineId === lineId &&
        Number(tower.orders) >= Number(startOrderNum) &&
        Number(tower.orders) <= Number(endOrderNum),
    )
    if (!towers.length) return { t: [] }
    // Names the stretch by the first and last match, so it relies on world.towers listing a line's
    // towers in flying order.
    const towerSection = `${towers[0].towerNo}-${towers.at(-1)!.towerNo}`
    const path = `/routes/${lineId}-${towerSection}.kml`
    // KML reads each point by position and splits points at white space, so the order within a
    // point matters and no space may follow a comma.
    const points = towers.map(({ jdgps, wdgps }) => `${jdgps},${wdgps},150`).join(' ')
    const kml = `<kml xmlns="http://www.opengis.net/kml/2.2"><Placemark><LineString><coordinates>${points}</coordinates></LineString></Placemark></kml>`
    // The file must be stored under the same path that outUrl ends with, or the link would lead
    // nowhere.
    world.uploads.set(path, { type: 'application/vnd.google-earth.kml+xml', content: new TextEncoder().encode(kml) })
    const route = { id: 'route-1', towerSection, pathName: '通道航线', wingAircraft: models[0].name }
    return { t: [{ ...route, outUrl: `${origin}/static${path}` }] }
  },
  'GET /plantask/app/patrolRecord/list'({ opuserid, currentPage, tourCategory, dayTaskId }, world) {
    const own = wingRecords(world).filter(record => record.createBy === opuserid && record.dayTaskId === dayTaskId)
    // Another category gets an empty page and not an error.
    return counted(tourCategory === '2' ? own : [], currentPage, 10)
  },
  'GET /plantask/app/patrolRecord/getRecordDetail'({ id }, world) {
    const record = wingRecords(world).find(one => one.id === id)
    return record ? yes(record, '1') : no('记录不存在')
  },
  'GET /plantask/app/patrolRecord/selectWorkNames': ({ planDayId }, world) => ({
    t: world.person(dayPlan(world, planDayId)?.ownerId ?? '')?.empName,
  }),
  'GET /plantask/app/patrolRecord/getRecordTowerList': ({ planDayId }, world) => ({
    t: dayPlan(world, planDayId)?.towers.map(({ towerId }) => {
      const { towerName, towerNo } = world.tower(towerId)!
      return { towerId, towerName, towerNo }
    }),
  }),
  'POST /plantask/app/patrolRecord/uploadRecord'(_params, world, { json }) {
    // The new id comes after the spread so that it replaces one sent by the client.
    const record = { ...json, id: world.newId() } as WingRecord
    const towers = dayPlan(world, record.dayTaskId)?.towers ?? []
    // Positions in the day's plan, not tower numbers. Without a plan the list is empty, both
    // positions are -1 and the record is refused.
    const ends = [record.startTowerId, record.endTowerId].map(id => towers.findIndex(tower => tower.towerId === id))
    if (ends.includes(-1)) return no('杆塔不在计划内', '0')
    if (needed.some(member => !record[member])) return no('记录不完整', '0')
    wingRecords(world).unshift(record)
    // A flight may run against the order of the plan, hence min and max. From position 7 to 3 this
    // is slice(3, 8), which marks the five towers 3 to 7; the 1 is added because slice leaves out
    // its end.
    for (const tower of towers.slice(Math.min(...ends), Math.max(...ends) + 1)) tower.done = true
    return yes(undefined, '1')
  },
  'POST /base/app/treeData/getEmpList'({ pageNo, pageSize, userName }, world) {
    // The name arrives URI-encoded and would match nobody undecoded. An empty one is contained in
    // every name and so lists everybody.
    const found = world.people.filter(person => person.empName.includes(decodeURI(userName)))
    return counted(
      found.map(({ id, empName }) => ({ id, empName })),
      pageNo,
      pageSize,
    )
  },
  'POST /base/app/treeData/getwrjxh': ({ pageNo, pageSize, xlName }) =>
    counted(
      models.filter(model => model.name.includes(decodeURI(xlName))),
      pageNo,
      pageSize,
    ),
}
