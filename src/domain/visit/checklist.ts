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
    /** The round of the checklist camera that has not ended: whose it is, on which day and at which tower. */
    checklistRound: string
  }
}
const roundAt = (towerName: string) => [account(), getNowDate(), towerName].join()
function noteRound(round: string) {
  try {
    locals.set('checklistRound', round)
  } catch {
    // a full phone still photographs
  }
}

/** Photographs the units of a tower in one go. With an `address` the watermark has a line for it. */
export async function photographUnits<U extends CatalogueUnit>(
  towerName: string,
  units: readonly U[],
  address?: string,
  quality = context.photo.options.quality,
) {
  const { targetWidth, targetHeight, shuiying } = context.photo.options
  const { flagTopLeftText, flagTopRightText } = watermark()
  const user = account()
  noteRound(roundAt(towerName))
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
    if (account() === user) noteRound('')
  }
}
/**
 * For a page on which `towers` are photographed. When the camera needs memory, phones end the client: the camera still has
 * the photos of that round, and only another round hands them over. Without it the user would check out, and they would be
 * lost. Returns what asks him, once the towers are loaded: one time, and not over another screen. Whoever has put it off is
 * asked once more before he checks out, by `atEnd`.
 */
export function goesOnWithRound<T extends { towerName?: string }>(
  towers: () => readonly T[],
  photograph: (tower: T) => unknown,
) {
  const isShown = whetherShown()
  // a round that begins on this page is not broken off
  const round = locals.get('checklistRound')
  const asked = new Set<string>()
  async function offer(decline: '暂不' | '直接签退') {
    if (!round || asked.has(decline) || !isShown() || locals.get('checklistRound') !== round) return
    const tower = towers().find(({ towerName = '' }) => round === roundAt(towerName))
    if (!tower) return
    asked.add(decline)
    const text = '上次拍照没有完成，拍好的照片还没有保存到本次巡视。'
    if (await confirm('巡视', text, { ok: '继续拍照', cancel: decline })) await photograph(tower)
  }
  const ask = () => offer('暂不')
  onShown(ask)
  return Object.assign(ask, { atEnd: () => offer('直接签退') })
}
