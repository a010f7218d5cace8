import { context } from '@/core/context'
import { getNowFormatDate } from '@/core/dates'
import type { Position } from '@/core/position'
import { staffKindOf } from '@/domain/maps/staff'
import { type FieldMap, point } from '@/kit/map/map'
import { staffPictures } from '@/domain/maps/pictures'
import { daohangAction, textOr, type MapWindow } from '@/domain/maps/windows'
import { phone } from '@/plugins/phone'

/** Somebody on the map, with the last position that is known. */
export interface Person {
  id: string
  empName: string
  positionId?: string | number
  mobileNumber?: string
  /** When he was there. */
  dwsj?: string
  xxdz?: string
  lontitude: string | number
  latitude: string | number
}
export type UserPosition = Position & Pick<Person, 'empName' | 'positionId' | 'mobileNumber'>

function personWindow(
  person: Person,
  isUser: boolean,
  showTrack: (id: string, positionId: unknown) => unknown,
): MapWindow {
  const { id, empName, positionId, mobileNumber, lontitude, latitude } = person
  const linksToColleague = [
    ...(mobileNumber ? [{ text: '拨打电话>>>', go: () => phone.dial(mobileNumber) }] : []),
    daohangAction(lontitude, latitude, empName),
  ]
  return {
    title: '人员信息',
    lines: [
      empName,
      `所在位置:${textOr(person.xxdz)}`,
      `手机号码:${textOr(mobileNumber, '')}`,
      `定位时间:${textOr(person.dwsj, '')}`,
    ],
    links: [{ text: '查看轨迹>>>', go: () => showTrack(id, positionId) }, ...(isUser ? [] : linksToColleague)],
  }
}

/** Draws the staff, each category on its layer, and the user on top. Returns the function that moves the user. */
export function drawPeople(
  map: FieldMap,
  users: Person[],
  me: UserPosition,
  showTrack: (id: string, positionId: unknown) => unknown,
) {
  function draw(person: Person, isUser = false) {
    const { id, empName: label } = person
    const at = point(person.lontitude, person.latitude)
    if (!at) return
    const kind = staffKindOf(person.positionId)
    const layer = map.layer(kind)
    const data = personWindow(person, isUser, showTrack)
    // a mark that the user has hidden stays hidden when the person moves
    const hidden = layer.items.get(id)?.hidden
    layer.put([{ id, at, picture: staffPictures[kind], label, front: isUser, hidden, data }])
  }
  for (const person of users) if (person.empName !== me.empName) draw(person)
  /** Draws the user where he is now. */
  const drawMe = (position: Position) =>
    draw({ ...me, ...position, id: context.user.id, xxdz: position.addr, dwsj: getNowFormatDate() }, true)
  drawMe(me)
  return drawMe
}
