import { reactive } from 'vue'
import { context } from '@/core/context'
import { getNowFormatDate } from '@/core/dates'
import { asList } from '@/core/locals'
import type { Position } from '@/core/position'
import { staffPictures } from '@/domain/maps/pictures'
import { type Staff, type StaffKind, staffKinds } from '@/domain/maps/staff'
import { textOr, type MapWindow } from '@/domain/maps/windows'
import type { Degrees, MapTower } from '@/domain/towers/records'
import type { FieldMap, MapLayer, Mark } from '@/kit/map/map'

/** What a board opens with. */
export interface BoardItem {
  /** Where the user is. */
  position: Position & Pick<Staff, 'empName' | 'mobileNumber' | 'positionId'>
  towers: MapTower[]
  /** Who is online. */
  users: Staff[]
}

/** The company and team that somebody belongs to: by them the user narrows the board. */
interface Belonging {
  companyId?: string
  deptId?: string
  userType?: string | number
}
/** A person on the board. The screen that sends him a task opens with this record too. */
export interface StaffMark extends Belonging, Omit<Staff, 'company' | 'groupId' | 'lontitude' | 'latitude' | 'photo'> {
  /** "user" is the user himself. */
  type: 'alluser' | 'user'
  addr?: string
  loc: { lng?: Degrees; lat?: Degrees }
}
export interface StaffRules {
  belonging: (staff: Staff) => Belonging
  ownBelonging: () => Belonging
  kindOf: (person: StaffMark) => StaffKind
  /** What the mark says at a tap. */
  content: (person: StaffMark, showTrack: () => unknown) => MapWindow
}

export const personLines = (person: StaffMark) => [
  ...(person.positionName ? [`岗位:${[person.positionName, person.political].filter(Boolean).join('，')}`] : []),
  `手机号码:${textOr(person.mobileNumber)}`,
  `定位时间:${textOr(person.dwsj)}`,
  `所在位置:${textOr(person.xxdz ?? person.addr)}`,
]

/** The colleagues in the server's order, then the user. The server's own entry of him, found by name, is left out. */
function staffMarks({ position, users }: BoardItem, rules: StaffRules): StaffMark[] {
  const others = asList(users)
    .filter(staff => staff.empName !== position.empName)
    .map((staff): StaffMark => {
      const { id, dwsj, xxdz, mobileNumber, empName, positionId, positionName, political } = staff
      const loc = { lng: staff.lontitude, lat: staff.latitude }
      const shown = { id, dwsj, xxdz, mobileNumber, empName, positionId, positionName, political }
      return { ...shown, ...rules.belonging(staff), type: 'alluser', loc }
    })
  const { positionId = String(context.user.positionId ?? ''), addr, mobileNumber, empName } = position
  const { lontitude: lng, latitude: lat } = position
  const me = { id: context.user.id, positionId, addr, mobileNumber, empName, dwsj: getNowFormatDate() }
  return [...others, { ...me, ...rules.ownBelonging(), type: 'user', loc: { lng, lat } }]
}

/** The staff on the map, each category on its layer. */
export function boardStaff(
  map: FieldMap,
  item: BoardItem,
  rules: StaffRules,
  showXunjianline: (id: string, positionId: unknown) => unknown,
) {
  const persons = new Map(staffMarks(item, rules).map(person => [person.id, person]))
  const layers = Object.keys(staffKinds).map(kind => map.layer(kind))
  // zoomed out, so many names would only cover each other, and slow the map down
  if (persons.size > 200) for (const layer of layers) layer.labelsFrom = 12
  const layerOf = (id: string) => layers.find(layer => layer.items.has(id))

  function draw(person: StaffMark, isHidden?: boolean) {
    const { id, empName: label, positionId, loc } = person
    const at = map.place(`staff ${id}`, loc.lng, loc.lat)
    if (!at) return
    const kind = rules.kindOf(person)
    const layer = map.layer(kind)
    const data = rules.content(person, () => showXunjianline(id, positionId))
    const hidden = isHidden ?? layer.items.get(id)?.hidden
    layer.put([{ id, at, label, picture: staffPictures[kind], front: person.type === 'user', hidden, data }])
  }
  persons.forEach(person => draw(person))

  /** Whom the board shows: everybody, or the staff of an office or of some cities. */
  let isWanted = (_: StaffMark) => true
  /** The ids of the layers that are switched off. */
  const off = reactive(new Set<string>())
  /** Shows the staff that is `wanted`, on all layers, hides the others, and returns how many are shown. */
  function show(wanted: typeof isWanted) {
    isWanted = wanted
    for (const layer of layers) switchLayer(layer, true)
    return layers.flatMap(layer => [...layer.items.values()]).filter(mark => !mark.hidden).length
  }
  /** Switches a layer on or off. Those whom the board does not want to show stay hidden. */
  function switchLayer(layer: MapLayer, on: boolean) {
    if (on) off.delete(layer.id)
    else off.add(layer.id)
    const isShown = (id: string) => on && isWanted(persons.get(id)!)
    layer.put([...layer.items.values()].map(mark => ({ ...mark, hidden: !isShown(mark.id) })))
  }

  return {
    show,
    /** Puts the colleagues where they are now, and takes off the map who has gone offline. The user stays as he was. */
    renew(users: Staff[]) {
      const me = persons.get(context.user.id)!
      // he may have asked for his own place while the board shows another office
      const isHidden = !!layerOf(me.id)?.items.get(me.id)?.hidden
      const colleagues = staffMarks({ ...item, users }, rules).filter(({ type }) => type !== 'user')
      persons.clear()
      for (const layer of layers) layer.clear()
      map.forget('staff ')
      for (const person of [...colleagues, me]) {
        persons.set(person.id, person)
        draw(person, person === me ? isHidden : off.has(rules.kindOf(person)) || !isWanted(person))
      }
    },
    /** How many of those whom the board shows have a place, also on layers that are switched off. */
    count: () => [...persons.values()].filter(person => isWanted(person) && layerOf(person.id)).length,
    isOn: (layer: MapLayer) => !off.has(layer.id),
    switchLayer,
    /** The people whose marks can be seen. */
    shown: () =>
      [...persons.values()].filter(({ id }) => {
        const mark = layerOf(id)?.items.get(id)
        return mark && !mark.hidden
      }),
    find(id: string) {
      const layer = layerOf(id)
      return layer && { layer, mark: layer.items.get(id) as Mark }
    },
    moveMe({ lontitude: lng, latitude: lat, addr }: Position) {
      const me = persons.get(context.user.id)!
      // he has asked for his own place, whatever staff the board shows
      draw(Object.assign(me, { loc: { lng, lat }, addr, dwsj: getNowFormatDate() }), false)
    },
  }
}
