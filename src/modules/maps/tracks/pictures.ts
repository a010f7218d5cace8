import type { Picture } from '@/kit/map/map'
import { svg } from '@/kit/map/pictures'

const pin = (color: string): Picture => ({
  ...svg(
    25,
    38,
    `<path d="M12.5 37 3 18a11 11 0 1 1 19 0z" fill="${color}" stroke="#fff" stroke-width="2"/><circle cx="12.5" cy="12.5" r="4" fill="#fff"/>`,
  ),
  standing: true,
})
const badge = (strokes: string) =>
  svg(
    25,
    25,
    `<circle cx="12.5" cy="12.5" r="11.5" fill="#a85200" stroke="#fff" stroke-width="2"/><path d="${strokes}" fill="none" stroke="#fff" stroke-width="1.8" stroke-linecap="round" stroke-linejoin="round"/>`,
  )

export const startPicture = pin('#12713b')
export const endPicture = pin('#c22020')
const markPictures: Record<string, Picture> = {
  1: badge('M8 8h9M12.5 8v10'),
  2: badge('M6.5 9.5h3l1-2h4l1 2h3v7.5h-12zM11 13a1.5 1.5 0 1 0 3 0a1.5 1.5 0 1 0-3 0'),
  3: badge('M10.5 8a2 2 0 0 1 4 0v4a2 2 0 0 1-4 0zM8 12.5a4.5 4.5 0 0 0 9 0M12.5 17v2'),
}
const plain = badge('')
export const markPicture = (type: string | number = '') => markPictures[type] ?? plain
