/*
 * Keeps the camera warnings of a world and answers the requests that list them, show one, or
 * settle them. The list starts with one warning for each device that is online, and raiseWarning
 * puts pictures sent by colleagues in front of these. Handlers change the stored object in place,
 * so later requests see the new state, while shown builds the enriched copy that goes out. The
 * batch route and the single answer both confirm through confirmed, which also sends the pushes.
 */
import { type Answers, type Handler, no, page, yes } from '../answers'
import { addMenus } from '../menus'
import { sendPush } from '../messages/messages'
import { hoursAgo, now } from '../patrol/patrol'
import { dict, part, type Person, type World } from '../world'
import { deviceOf, devices } from './deviceStore'
import { sceneFile } from './scenes'

addMenus(
  '线路监控',
  1510,
  ['实时告警', 'sfPictureInfo'],
  ['图片告警', 'sfPictureInfo1'],
  ['装置巡视率', 'weipaiDeviceCount'],
)

interface StoredWarning {
  id: string
  equipid: string
  filepath: string
  warnTypeName: string
  warnTimeStr: string
  warnClflag: string
  /** Whether somebody has confirmed it, and answered it: "1" or "0". */
  warnQrzt: string
  warnFkzt: string
  fkRemark?: string
}
const kinds = [
  { warnTypeName: '吊车施工', filepath: sceneFile('crane') },
  { warnTypeName: '山火烟雾', filepath: sceneFile('fire') },
  { warnTypeName: '鸟巢异物', filepath: sceneFile('nest') },
]
/**
 * Sent to the client as its filter choices and also used by shown to find a label, so a state that
 * a handler stores in warnClflag has to be listed here.
 */
const menus = {
  warnClflagList: dict('1:已确认', '-1:误报', '2:已忽略', '0:未处理'),
  warnQrztList: dict('0:待确认', '1:已确认'),
  warnFkztList: dict('0:未反馈', '1:已反馈'),
}
const warnings = part(world =>
  devices(world)
    .filter(device => !device.offline)
    .map(({ equipId }, at): StoredWarning => {
      // The age grows with the position: the third device (at = 2) gets 0.4 + 3.4 = 3.8 hours, so
      // the list starts with the most recent warning.
      const warnTimeStr = hoursAgo(0.4 + 1.7 * at)
      // Every fifth warning is already settled: at = 4 gives "-1", at = 9 gives "1" and at = 14
      // gives "2". The rest stay open with "0".
      const warnClflag = at % 5 === 4 ? ['1', '-1', '2'][at % 3] : '0'
      const open = { warnClflag, warnQrzt: warnClflag === '1' ? '1' : '0', warnFkzt: '0' }
      return { id: `warn-${at + 1}`, equipid: equipId, ...kinds[at % 3], warnTimeStr, ...open }
    }),
)
/**
 * Returns the first match, so a picture raised later wins over the device's initial warning. A
 * device that was offline at the start has none until one is raised.
 */
export const warningOf = (world: World, equipid: string) => warnings(world).find(warning => warning.equipid === equipid)

function shown(world: World, warning: StoredWarning, origin: string) {
  // The result is destructured without a check, so a stored warning has to name a device that
  // deviceOf can find.
  const { name: equipName, lineName, towerNo, lineId } = deviceOf(world, warning.equipid)!
  const warnClflagName = menus.warnClflagList.find(item => item.value === warning.warnClflag)!.label
  return {
    ...warning,
    equipName,
    lineName,
    towerNo,
    lineId,
    warnClflagName,
    warnContent: `${warning.warnTypeName}，请尽快核实`,
    picFilePath: `${origin}/static${warning.filepath}`,
  }
}
function tell(world: World, to: Person, { id, warnTypeName }: StoredWarning, urlApp: string, content: string) {
  sendPush(world, to, { title: '监拍告警', content: `${warnTypeName}：${content}`, objectId: id, urlApp })
}
/** A picture that somebody has sent to colleagues becomes a warning that they are asked about. */
export function raiseWarning(world: World, picture: { equipid: string; filepath: string }, to: Person[]) {
  const open = { warnTypeName: '人工推送', warnTimeStr: now(), warnClflag: '0', warnQrzt: '0', warnFkzt: '0' }
  const warning = { id: world.newId(), ...picture, ...open }
  // In front, because the list runs from new to old and warningOf takes the first match.
  warnings(world).unshift(warning)
  for (const person of to) tell(world, person, warning, 'warnPictureDetail', '请查看同事推送的图片')
}
/**
 * A confirmed warning goes to its camera's team: the leader is told, the others are asked to answer. Whoever has
 * confirmed it gets no message.
 */
function confirmed(world: World, warning: StoredWarning, by?: Person) {
  Object.assign(warning, { warnClflag: '1', warnQrzt: '1' })
  const team = world.people.filter(person => person.office.id === deviceOf(world, warning.equipid)!.officeId)
  // Compares object identity, so by has to be the very object from world.people. Without it the
  // whole team gets a message.
  for (const person of team.filter(one => one !== by)) {
    const leads = person.positionId === '88'
    if (leads) tell(world, person, warning, 'warnPictureQrDetail', '告警已确认')
    else tell(world, person, warning, 'warnDangerDetail', '请到现场核实并反馈')
  }
}

const detail: Handler = ({ id }, world, { origin }) => {
  const warning = warnings(world).find(one => one.id === id)
  return warning ? yes(shown(world, warning, origin), '1') : no('没有该告警', '0')
}
const answered: Handler = ({ id, userId, type, fkRemark }, world, { user }) => {
  const warning = warnings(world).find(one => one.id === id)
  // Type "1" confirms and needs no text; any other type is feedback and is refused without
  // fkRemark.
  if (!warning || !userId || !type || (type !== '1' && !fkRemark)) return no('提交失败', '9')
  if (type === '1') confirmed(world, warning, user)
  else Object.assign(warning, { fkRemark, warnFkzt: '1' })
  return yes(undefined, '1')
}

/** What the monitoring server has seen on the pictures, and what became of it. */
export const answers: Answers = {
  'GET /trans/getWarnRecordsRtMenu': () => yes(menus),
  'GET /trans/shiShiYuJing'(params, world, { origin }) {
    const { pageNo, pageSize, inputSearch = '', lineId, warnTimeStrs = '' } = params
    // The filters run on the enriched copies because line and tower names exist only there. A
    // filter that is not sent lets everything pass, and the time is matched as a prefix.
    const found = warnings(world)
      .map(warning => shown(world, warning, origin))
      .filter(
        one =>
          (['warnClflag', 'warnQrzt', 'warnFkzt'] as const).every(key => !params[key] || one[key] === params[key]) &&
          (!lineId || one.lineId === lineId) &&
          one.warnTimeStr.startsWith(warnTimeStrs) &&
          `${one.lineName}${one.towerNo}${one.equipName}`.includes(inputSearch),
      )
    return page(found, pageNo, pageSize)
  },
  'POST /trans/plcl'({ ids = '', clFlag, scgd }, world, { user }) {
    const chosen = warnings(world).filter(warning => ids.split(',').includes(warning.id))
    // scgd has to be "1" exactly when the flag is "1": flag "2" with scgd "1" is refused. Ids that
    // match nothing are ignored as long as one other matches.
    if (!chosen.length || !['1', '-1', '2'].includes(clFlag) || (clFlag === '1') !== (scgd === '1'))
      return no('处理失败')
    for (const warning of chosen) {
      // Confirming sets two fields and sends messages; the other flags just replace the state.
      if (clFlag === '1') confirmed(world, warning, user)
      else warning.warnClflag = clFlag
    }
    return yes()
  },
  'GET /trans/findWarnRecordsRtList'({ currentPage, current }, world, { origin }) {
    if (!current) return no('参数不完整', '0')
    const all = warnings(world).map(warning => shown(world, warning, origin))
    return yes(page(all, currentPage, 10).t.list, '1')
  },
  'GET /trans/getWarnRecordsRtDetail': detail,
  'GET /trans/getWarnCenterDeal': detail,
  'GET /trans/updateWarnRecordsRt': answered,
  'GET /trans/updateWarnCenterDealFkRemark': answered,
}
