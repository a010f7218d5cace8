/*
 * Robots are bound to guarding places and released here, and each step works on the list that
 * `standing` gives for the world. Binding writes `robot` into a position and unbinding clears it,
 * so both lists show the change only because later calls get the same position objects. A position
 * holds at most one robot.
 */
import { type Answers, no, yes } from '../answers'
import { addMenus } from '../menus'
import { part } from '../world'

addMenus('蹲守管理', 1456, ['机器人绑定', 'robotPostion'])

interface Robot {
  id: string
  name: string
}
const robots: Robot[] = ['一', '二', '三', '四', '五'].map((no, at) => ({
  id: `robot-${at + 1}`,
  name: `蹲守机器人${no}号`,
}))
/** The places where robots stand, or can. */
export const standing = part(world =>
  ['l-qd-001', 'l-qd-002', 'l-qd-003', 'l-qd-005', 'l-tq-200'].map((towerId, at) => {
    const { towerName, lineName } = world.tower(towerId)!
    // Odd indexes start with a robot: `rp-2` has `robot-2` and `rp-4` has `robot-4`, which leaves
    // robots 1, 3 and 5 free.
    return {
      id: `rp-${at + 1}`,
      towerId,
      towerName,
      lineName,
      robot: (at % 2 ? robots[at] : undefined) as Robot | undefined,
    }
  }),
)

export const answers: Answers = {
  'GET /dunshou/findRobotPostion'({ longitudeGps, latitudeGps, boundStatus }, world) {
    // Status "2" asks for places with a robot, anything else for places without; either way they
    // must lie within 3000 metres.
    const near = standing(world).filter(
      ({ towerId, robot }) =>
        !!robot === (boundStatus === '2') && world.metresTo(towerId, latitudeGps, longitudeGps) < 3000,
    )
    const rows = near.map(({ towerId, robot, ...position }) => ({
      ...position,
      name: `${position.towerName}值守点`,
      robotName: robot?.name,
      distance: `${Math.round(world.metresTo(towerId, latitudeGps, longitudeGps))}米`,
    }))
    return rows.length ? yes(rows) : no('')
  },
  'GET /dunshou/unbindRobotList'({ boundStatus, postionId }, world) {
    const bound = standing(world).flatMap(position => position.robot ?? [])
    // `includes` compares objects, not ids, so positions must hold the very entries of `robots`.
    if (boundStatus === '1') return yes(robots.filter(robot => !bound.includes(robot)))
    return yes([standing(world).find(position => position.id === postionId)?.robot].filter(Boolean))
  },
  'GET /dunshou/bindRobot'({ postionId, id }, world) {
    const position = standing(world).find(one => one.id === postionId)
    const robot = robots.find(one => one.id === id)
    if (!position || !robot || position.robot) return no('绑定失败')
    position.robot = robot
    return yes()
  },
  'GET /dunshou/unbindRobot'({ postionId, id }, world) {
    const position = standing(world).find(one => one.id === postionId && one.robot?.id === id)
    if (!position) return no('解绑失败')
    position.robot = undefined
    return yes()
  },
}
