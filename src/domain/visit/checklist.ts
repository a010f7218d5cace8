import { context } from '@/core/context'
import { watermark } from '@/core/watermark'
import { checklistCamera } from '@/plugins/camera'
import type { CatalogueUnit } from './unitList'

/** Photographs the units of a tower in one go; `bottom` says what stands in the watermark of each. */
export function photographUnits<U extends CatalogueUnit>(
  units: readonly U[],
  bottom: (unit: U) => string[],
  quality = context.photo.options.quality,
) {
  const { targetWidth, targetHeight, shuiying } = context.photo.options
  const { flagTopLeftText, flagTopRightText } = watermark()
  return checklistCamera(
    units.map(unit => {
      const texts = { flagTopLeftText, flagTopRightText, flagBottomText: bottom(unit).join('<br/>') }
      const picture = { targetWidth, targetHeight, shuiying: String(shuiying), quality: String(quality) }
      return { name: unit.label, code: String(unit.value), ...picture, ...texts }
    }),
  )
}
