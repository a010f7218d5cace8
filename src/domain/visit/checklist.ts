import { account, context } from '@/core/context'
import { getNowDate } from '@/core/dates'
import { confirm } from '@/core/feedback'
import { locals, storedList } from '@/core/locals'
import { onShown, whetherShown } from '@/core/screens'
import { watermark } from '@/core/watermark'
import { checklistCamera } from '@/plugins/camera'
import type { CatalogueUnit } from './unitList'

declare module '@/core/locals' {
  interface Stored {
    /** The rounds of the checklist camera that have not ended: whose each is, on which day and at which tower. */
    checklistRounds: string[]
  }
}
/** What a round photographs: the patrol of a channel has units of its own at each tower, and its own record for them. */
interface Round {
  ofChannel?: boolean
}
const roundAt = (towerName: string, { ofChannel }: Round = {}) =>
  [account(), getNowDate(), towerName, ...(ofChannel ? ['channel'] : [])].join()
/** What the camera has of another day it does not hand over. */
const openRounds = () => storedList('checklistRounds').filter(round => round.includes(`,${getNowDate()},`))
function noteRound(round: string, isOpen: boolean) {
  const others = openRounds().filter(one => one !== round)
  try {
    locals.setObject('checklistRounds', isOpen ? [...others, round] : others)
  } catch {
    // a full phone still photographs
  }
}

/** Photographs the units of a tower in one go. With an `address` the watermark has a line for it. */
export async function photographUnits<U extends CatalogueUnit>(
  towerName: string,
  units: readonly U[],
  address?: string,
  { quality = context.photo.options.quality, ...kind }: { quality?: string | number } & Round = {},
) {
  const { targetWidth, targetHeight, shuiying } = context.photo.options
  const { flagTopLeftText, flagTopRightText } = watermark()
  const [user, round] = [account(), roundAt(towerName, kind)]
  noteRound(round, true)
  try {
    return await checklistCamera(
      units.map(unit => {
        const flagBottomText = [`${towerName}(${unit.label})`, ...(address === undefined ? [] : [address])].join(
          '<br/>',
        )
        const texts = { flagTopLeftText, flagTopRightText, flagBottomText }
        const picture = { targetWidth, targetHeight, shuiying: String(shuiying), quality: String(quality) }
        return { name: unit.label, code: String(unit.value), ...picture, ...texts }
      }),
    )
  } finally {
    // after a logout the photos wait in the camera for their user
    if (account() === user) noteRound(round, false)
  }
}
/**
 * For a page on which `towers` are photographed. When the camera needs memory, phones end the client: the camera still has
 * the photos of that round, and only another round at that tower hands them over. Without it the user would check out, and
 * they would be lost. Returns what asks him, once the towers are loaded: one time for each tower, and not over another
 * screen. Whoever has put it off is asked once more before he checks out, by `atEnd`.
 */
export function goesOnWithRound<T extends { towerName?: string }>(
  towers: () => readonly T[],
  photograph: (tower: T) => unknown,
  kind: Round = {},
) {
  const isShown = whetherShown()
  // a round that begins on this page is not broken off
  const brokenOff = openRounds()
  const roundOf = ({ towerName = '' }: T) => roundAt(towerName, kind)
  let isAsking = false
  async function offer(notYet: Set<string>, decline: string) {
    if (!notYet.size || isAsking || !isShown()) return
    const open = openRounds().filter(round => notYet.has(round))
    const tower = towers().find(one => open.includes(roundOf(one)))
    if (!tower) return
    notYet.delete(roundOf(tower))
    isAsking = true
    // he may stand at the next tower by now: what he photographs there must not go to this one
    const text = `${tower.towerName ?? ''}上次拍照没有完成，拍好的照片还没有保存到该塔的巡视记录。`
    try {
      if (await confirm('巡视', text, { ok: '继续拍照', cancel: decline })) await photograph(tower)
    } finally {
      isAsking = false
    }
  }
  const [onPage, atEnd] = [new Set(brokenOff), new Set(brokenOff)]
  const ask = () => offer(onPage, '暂不')
  onShown(ask)
  return Object.assign(ask, { atEnd: () => offer(atEnd, '直接签退') })
}
