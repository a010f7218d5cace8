import type { Picture } from '@/kit/map/map'
import { svg } from '@/kit/map/pictures'

const person = (color: string) =>
  svg(
    13,
    22,
    `<rect x=".8" y=".8" width="11.4" height="20.4" rx="4.5" fill="#fff" stroke="${color}" stroke-width="1.6"/><g fill="${color}"><circle cx="6.5" cy="6.4" r="2.9"/><path d="M2.9 18.5v-4a3.6 4 0 0 1 7.2 0v4z"/></g>`,
  )
/** The person on the move: an arrow in the colour of the staff category. */
const car = (color: string) =>
  svg(
    15.6,
    26.4,
    `<path d="M1.5 1.5 14.6 13.2 1.5 24.9 5 13.2z" fill="${color}" stroke="#fff" stroke-width="1.5" stroke-linejoin="round"/>`,
  )
const sign = (color: string) =>
  svg(
    30,
    30,
    `<path d="M15 3 28 26.5H2z" fill="${color}" stroke="#fff" stroke-width="2" stroke-linejoin="round"/><path d="M15 10.5v8M15 21.5v2" stroke="#fff" stroke-width="3"/>`,
  )
const stop = (size: number, color: string, letter = '') =>
  svg(
    size,
    size,
    `<circle cx="${size / 2}" cy="${size / 2}" r="${size / 2 - 1.5}" fill="${color}" stroke="#fff" stroke-width="2"/><text x="${size / 2}" y="${size / 2 + 5}" fill="#fff" font-family="sans-serif" font-size="14" font-weight="700" text-anchor="middle">${letter}</text>`,
  )
const colors = { zhuanye_items: '#1a5fd8', shudi_items: '#12713b', quzhong_items: '#a85200' }
const each = (draw: (color: string) => Picture) =>
  Object.fromEntries(Object.entries(colors).map(([kind, color]) => [kind, draw(color)])) as Record<
    keyof typeof colors,
    Picture
  >

export const staffPictures = each(person)
export const carPictures = each(car)
export const stopPictures = {
  start: stop(26, '#12713b', '起'),
  middle: stop(14, '#e08a00'),
  end: stop(26, '#c22020', '终'),
}
export const dangerPictures = { yinhuan_items: sign('#c22020'), quexian_items: sign('#c76b00') }
export const channelPicture = {
  ...svg(
    56,
    34,
    '<path d="M28 33V2" stroke="#fff" stroke-width="6" stroke-linecap="round"/><path d="M28 2h20l-5 7.5 5 7.5H28z" fill="#c22020" stroke="#fff" stroke-width="2" stroke-linejoin="round"/><path d="M28 32V2" stroke="#14202b" stroke-width="3" stroke-linecap="round"/>',
  ),
  standing: true,
}
