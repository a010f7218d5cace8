import { context } from '@/core/context'
import { makeId } from '@/core/ids'
import { type RecordFor, table } from '@/core/tables'

/** The routes on which a drone flies a day plan's tower by itself; only a province sends them. */
export const routes = table(
  'uav_auto_flight_tower',
  {
    id: 'id',
    day_task_id: 'id',
    day_tower_id: 'text',
    tower_id: 'text',
    tower_no: 'text',
    line_id: 'text',
    line_name: 'text',
    phase: 'text',
    flight_type: 'text',
    tower_type: 'text',
    data_origin: 'text',
    /** Of a tower's routes the latest is flown. */
    upload_date_str: 'text',
    user_id: 'text',
    user_name: 'text',
  },
  { indexes: [['day_task_id', 'day_tower_id']] },
)
const routeMembers = routes.membersWithout('id', 'day_task_id', 'user_id', 'user_name')

/** The points of the routes. The flight app gets them as they came. */
export const routePoints = table(
  'uav_auto_flight_point',
  {
    id: 'id',
    flight_tower_id: 'id',
    day_task_id: 'id',
    day_tower_id: 'text',
    tower_id: 'text',
    line_id: 'text',
    point_type: 'text',
    phase_sequence: 'text',
    longitude: 'text',
    latitude: 'text',
    dh_height: 'text',
    altitude: 'text',
    turn_mode: 'text',
    yaw_angle: 'text',
    pitch_angle: 'text',
    roll_angle: 'text',
    is_start: 'text',
    point_order: 'integer',
    camera_set_id: 'text',
    part_rule_name: 'text',
    part_rule_id: 'text',
    aircraft_yaw: 'text',
    platform_angle: 'text',
    focal_length: 'text',
    capture_count: 'text',
    camera_order: 'text',
    data_origin: 'text',
    user_id: 'text',
    user_name: 'text',
  },
  { indexes: [['flight_tower_id'], ['day_task_id']] },
)
const pointMembers = routePoints.membersWithout(
  'id',
  'flight_tower_id',
  'day_task_id',
  'day_tower_id',
  'tower_id',
  'line_id',
  'data_origin',
  'user_id',
  'user_name',
)

export type Route = RecordFor<typeof routeMembers> & { pointList?: RecordFor<typeof pointMembers>[] }

export function insertRoute(day_task_id: string, route: Route) {
  const id = makeId()
  const whose = { day_task_id, user_id: context.user.id, user_name: context.user.empName }
  const { dayTowerId, towerId, lineId, dataOrigin } = route
  const ofRoute = {
    flight_tower_id: id,
    day_tower_id: dayTowerId,
    tower_id: towerId,
    line_id: lineId,
    data_origin: dataOrigin,
  }
  const points = (route.pointList ?? []).map(point => ({ ...point, id: makeId() }))
  return [
    routes.insertFrom([route], routeMembers, { id, ...whose }),
    routePoints.insertFrom(points, { id: 'id', ...pointMembers }, { ...ofRoute, ...whose }),
  ]
}

/** The route to fly for each of a plan's towers, by the tower's id in the plan. */
export async function latestRoutes(day_task_id: string) {
  const all = await routes.all({ day_task_id }, { order: 'upload_date_str, rowid' })
  return new Map(all.map(route => [route.day_tower_id, route]))
}
/** A route's points in their order, under the names that they came with. */
export async function pointListOf(flight_tower_id?: string) {
  const points = await routePoints.all({ flight_tower_id }, { order: 'point_order, rowid' })
  const members = Object.entries(pointMembers) as [keyof typeof pointMembers, string][]
  return points.map(point => Object.fromEntries(members.map(([column, member]) => [member, point[column]])))
}

/** Removes the routes of these plans, where they are the user's copies. */
export function removeRoutes(planIds: string[]) {
  const ofPlans = { day_task_id: planIds, user_id: context.user.id }
  return [routes.remove(ofPlans), routePoints.remove(ofPlans)]
}
