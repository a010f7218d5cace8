import { confirm, loading, pick, showToastTop } from '@/core/feedback'
import { http, ok } from '@/core/http'
import { refusalText } from '@/core/refusals'
import { asList } from '@/core/locals'
import { getPosition } from '@/core/position'
import { listScreen, type ListScreen, serverPage } from '@/kit/list'
import { factsRow } from '../shownFacts'
import { doneText } from './requests'

/** A place where a guarding robot stands, or can. */
interface RobotPosition {
  id: string
  [shown: string]: unknown
}
interface Robot {
  id: string
  name: string
}
const labels = { name: '位置', lineName: '线路', towerName: '杆塔', robotName: '机器人', distance: '距离' }

/** The two tabs, by the binding state of their positions, and what can be done there. */
const sides = {
  1: { label: '未绑定', act: '绑定', url: '/dunshou/bindRobot', title: '设备绑定', text: '是否绑定？' },
  2: { label: '已绑定', act: '解绑', url: '/dunshou/unbindRobot', title: '设备解绑', text: '是否解绑？' },
} as const

/** Binds robots to the positions around the user, and unbinds them. */
export function robotPostionCtrl() {
  /** Lets the user choose the robot that is bound to the position, or unbound from it. */
  async function chooseRobot(postionId: string, boundStatus: string) {
    const side = sides[boundStatus as '1' | '2']
    // only the robots at this position can be unbound; any free robot can be bound
    const params = { boundStatus, ...(boundStatus === '2' && { postionId }) }
    const answer = await loading(() => http<Robot[]>({ method: 'get', url: '/dunshou/unbindRobotList', params }))
    const robots = ok(answer, '0') ? asList(answer.t) : []
    if (!robots.length) return void showToastTop(refusalText(answer) || `没有可${side.act}的机器人`)
    const robot = await pick('', robots, robot => robot.name)
    if (!robot) return
    return (await confirm(side.title, side.text, { cancel: '取消', ok: '确认' })) && robot
  }
  /** Binds or unbinds it. True when the server has done that. */
  async function change(postionId: string, boundStatus: string, robot: Robot) {
    const side = sides[boundStatus as '1' | '2']
    const request = { method: 'get', url: side.url, params: { postionId, id: robot.id } } as const
    let text: string | undefined
    try {
      text = await loading(() => doneText(request, `已${side.act}`))
    } finally {
      // without an answer the robot may be bound all the same, and after a refusal mostly a colleague's is: the position
      // must not go on asking for one
      if (!text) void screen.list.renew()
    }
    if (text) showToastTop(text)
    return !!text
  }
  const screen: ListScreen<RobotPosition> = listScreen<RobotPosition>({
    title: '机器人绑定',
    tabs: { items: Object.entries(sides).map(([code, { label }]) => ({ code, label })) },
    async pages({ tab }) {
      const { lontitude, latitude } = await getPosition()
      return serverPage(1, {
        method: 'get',
        url: '/dunshou/findRobotPostion',
        params: { longitudeGps: lontitude, latitudeGps: latitude, boundStatus: tab },
        timeout: 5000,
        success: '0',
      })
    },
    empty: '附近没有机器人位置',
    row: position => factsRow(position, labels),
    standing: ({ distance: _, ...position }) => position,
    // a tap on the row does the same as its one button
    open: position => screen.actions(position)[0].tap(),
    actions: ({ id }, tab) => [
      {
        label: sides[tab as '1' | '2'].act,
        look: 'aside',
        confirm: () => chooseRobot(id, tab),
        run: (robot: Robot) => change(id, tab, robot),
        after: 'remove',
      },
    ],
  })
  return screen
}
