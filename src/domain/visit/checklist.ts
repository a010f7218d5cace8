import { account, context } from '@/core/context'
import { getNowDate } from '@/core/dates'
import { confirm } from '@/core/feedback'
import { locals } from '@/core/locals'
import { onShown, whetherShown } from '@/core/screens'
import { watermark } from '@/core/watermark'
import { checklistCamera } from '@/plugins/camera'
import type { CatalogueUnit } from './unitList'

declare module '@/core/locals' {
  interface StoredTexts {
    /** The round of the checklist camera that is under way: whose it is, on which day and at which tower. */
    checklistRound: string
  }
}
/** What stands in the watermark of a unit: first the tower with the unit. */
type Bottom<U> = (unit: U) => string[]
const roundOf = <U>([first]: readonly U[], bottom: Bottom<U>) => [account(), getNowDate(), bottom(first)[0]].join()
function noteRound(round: string) {
  try {
    locals.set('checklistRound', round)
  } catch {
    // a full phone still photographs
  }
}

/** Photographs the units of a tower in one go; `bottom` says what stands in the watermark of each. */
export async function photographUnits<U extends CatalogueUnit>(
  units: readonly U[],
  bottom: Bottom<U>,
  quality = context.photo.options.quality,
) {
  const { targetWidth, targetHeight, shuiying } = context.photo.options
  const { flagTopLeftText, flagTopRightText } = watermark()
  noteRound(roundOf(units, bottom))
  try {
    return await checklistCamera(
      units.map(unit => {
        const texts = { flagTopLeftText, flagTopRightText, flagBottomText: bottom(unit).join('<br/>') }
        const picture = { targetWidth, targetHeight, shuiying: String(shuiying), quality: String(quality) }
        return { name: unit.label, code: String(unit.value), ...picture, ...texts }
      }),
    )
  } finally {
    noteRound('')
  }
}
/**
 * For a visit that is opened again. When the camera needs memory, phones end the client: the camera still has the photos
 * of that round, and only another round hands them over. Without it the user would check out, and they would be lost.
 * Returns what asks him, once its `units` are loaded: one time, and not over another screen.
 */
export const goesOnWithRound = <U>(units: () => readonly U[], bottom: Bottom<U>, photograph: () => unknown) =>
  asksOnce(round => units().length > 0 && round === roundOf(units(), bottom), photograph)
/** The same for a page with several towers: `photograph` is given the one whose round it was. */
export const goesOnWithRoundOfTower = <T extends { towerName: string }>(
  towers: () => readonly T[],
  photograph: (tower: T) => unknown,
) =>
  asksOnce(
    round => towers().find(({ towerName }) => round.startsWith([account(), getNowDate(), `${towerName}(`].join())),
    photograph,
  )
function asksOnce<F>(find: (round: string) => F, photograph: (found: NonNullable<F>) => unknown) {
  const isShown = whetherShown()
  // a round that begins on this page is not broken off
  const round = locals.get('checklistRound')
  let wasAsked = false
  async function ask() {
    const found = !wasAsked && isShown() && round && locals.get('checklistRound') === round && find(round)
    if (!found) return
    wasAsked = true
    const text = '上次拍照没有完成，拍好的照片还没有保存到本次巡视。'
    if (await confirm('巡视', text, { ok: '继续拍照', cancel: '暂不' })) await photograph(found)
  }
  onShown(ask)
  return ask
}
