import { getNowFormatDate } from '../../src/core/dates'
import { no, yes } from '../answers'
import type { World } from '../world'
import { dropDetection } from './store'

// What the kinds share that are saved as form fields. Lists of members are written with blanks between them.

type Sent = Record<string, string>
export const now = () => getNowFormatDate()

/** The refusal of a save that lacks one of these members. */
export function lacking(sent: Sent, members: string) {
  const missing = members.split(' ').find(key => !sent[key])
  return missing && no(`保存失败，缺少${missing}`)
}
/** These texts arrive encoded once more than the form does. */
export function decoded(sent: Sent, members: string): Sent {
  const texts = members.split(' ').filter(key => sent[key])
  return { ...sent, ...Object.fromEntries(texts.map(key => [key, decodeURIComponent(sent[key])])) }
}
/** Changes the row whose id was sent, or puts a new one first; nothing when that id is unknown. */
export function keepIn<R extends { id: string }>(rows: R[], world: World, sent: Sent, made: Partial<R> = {}) {
  const row = sent.id ? rows.find(one => one.id === sent.id) : ({ ...made, id: world.newId() } as R)
  if (row && !sent.id) rows.unshift(row)
  return row && Object.assign(row, sent, { id: row.id })
}
export const deleted = (world: World, id: string) => (dropDetection(world, id) ? yes(undefined, '1') : no('记录不存在'))

/** A record's tower and line, by name. */
export function placeNames(world: World, towerId: string) {
  const { towerNo, lineId, lineName, voltageGrade } = world.tower(towerId)!
  return { towerId, towerNo, lineId, lineName, voltageGrade }
}
/** A team's leader may delete. */
export const mayDelete = (user?: { roleEname: string }) => user?.roleEname === 'yjzzr'
