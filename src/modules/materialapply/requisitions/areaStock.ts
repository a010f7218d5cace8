import { alert, loading, openPopup } from '@/core/feedback'
import { http, ok } from '@/core/http'
import { whetherShown } from '@/core/screens'
import { systemError } from '@/domain/material/answers'
import { storeQuery } from '@/domain/material/labels'
import { type MaterialLine, quantityField } from '@/domain/material/lines'
import type { Field } from '@/kit/form'

export interface StockView {
  list?: { csName?: string; areaName?: string; kcNum?: number | string }[]
  /** "1" for a sub-material. */
  isZiFlag?: string
  message?: string
}
export const isSub = (isZiFlag?: string) => String(isZiFlag) === '1'

/** Shows in which cargo spaces of an area a material lies. */
export async function seeKuCun(line: MaterialLine, warehouseAreaName?: string) {
  const answer = await loading(() =>
    http<StockView>(storeQuery('/MaterialTwo/seeKuCun', { mId: line.mId, warehouseAreaName })),
  )
  if (ok(answer, '0')) await openPopup(() => import('./StockSheet.vue'), { line, stock: answer.t ?? {} })
  else void alert('提示', systemError)
}

/**
 * The field for a line's quantity. If the chosen area has less, the quantity becomes 0, and the user is told how much
 * there is. A save first awaits `checked`, because the server may still be checking the last quantity.
 */
export function withinStock(area: () => string | undefined) {
  const here = whetherShown()
  let checks: Promise<unknown> = Promise.resolve()
  async function validateValue(line: MaterialLine) {
    const mAreaId = area()
    const answer = await http<{ kcNum?: number | string; isZiFlag?: string } | undefined>({
      method: 'post',
      url: '/MaterialTwo/infoMDetailTwoGoProcess',
      params: { wzId: line.mId, mAreaId },
      timeout: 5000,
      quiet: true,
    })
    // the user may have left, or chosen another area meanwhile
    if (!ok(answer, '0') || area() !== mAreaId || !here()) return
    const { kcNum, isZiFlag } = answer.t ?? {}
    const isShort = parseInt(String(kcNum)) < parseInt(String(line.rNum))
    if (!isShort) return
    const stock = isSub(isZiFlag) ? '子物资库存量' : '库存量'
    void alert('提示', `${line.infoName}${stock}${kcNum}${line.materialDw ?? ''}，库存不足！`)
    line.rNum = 0
  }
  return {
    lineFields: (line: MaterialLine): Field<MaterialLine>[] => [
      { ...quantityField(line), changed: () => void (checks = Promise.allSettled([checks, validateValue(line)])) },
    ],
    checked: () => loading(() => checks),
  }
}
