import { svg } from '@/kit/map/pictures'

const ring = (color: string) =>
  svg(25, 26, `<circle cx="12.5" cy="13" r="11" fill="${color}" stroke="#fff" stroke-width="3"/>`)
/** A mark that was looked for shows these by turns. */
export const blinkPictures = [ring('#c22020'), ring('#ffc400')]

export const hospitalPicture = svg(
  28,
  28,
  '<rect x="1" y="1" width="26" height="26" rx="6" fill="#fff" stroke="#12713b" stroke-width="2"/><path d="M14 6v16M6 14h16" stroke="#12713b" stroke-width="6"/>',
)
/** For a device that brings no icon. */
export const devicePicture = svg(
  30,
  30,
  '<rect x="2" y="2" width="26" height="26" rx="6" fill="#5b3aa8" stroke="#fff" stroke-width="2"/><circle cx="15" cy="15" r="6" fill="none" stroke="#fff" stroke-width="3"/>',
)
