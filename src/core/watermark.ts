import type { Watermark } from '@/plugins/camera'
import { context } from './context'
import { getNowFormatDate } from './dates'

/** Time and user name stand on every photo; what stands below (tower, unit, place) the caller says. */
export const watermark = (...bottom: string[]): Watermark => ({
  flagTopLeftText: getNowFormatDate(),
  flagTopRightText: context.user.empName ?? '',
  flagBottomText: bottom.filter(Boolean).join('<br/>'),
  fontSize: 38,
})
