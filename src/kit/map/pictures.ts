import type { Picture } from './map'

/** A picture drawn in the markup of SVG. */
export const svg = (width: number, height: number, body: string): Picture => ({
  url: `data:image/svg+xml;utf8,${encodeURIComponent(`<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="0 0 ${width} ${height}">${body}</svg>`)}`,
  width,
  height,
})
const pylon = (width: number, height: number, ground: string, ink: string) =>
  svg(
    width,
    height,
    `<g transform="scale(${width / 20} ${height / 25})"><rect x="1" y="1" width="18" height="23" rx="5" fill="${ground}" stroke="#fff" stroke-width="2"/><path d="M10 4 6.5 20.5M10 4l3.5 16.5M4.5 9h11M5.5 13.5h9M7.5 17h5" fill="none" stroke="${ink}" stroke-width="1.7" stroke-linecap="round"/></g>`,
  )

/** The pictures that map screens share. */
export const pictures = {
  tower: pylon(20, 25, '#0b4f8a', '#fff'),
  /** The tower that the screen is about. */
  target: pylon(30, 30, '#c22020', '#fff'),
  towerChosen: pylon(26, 32, '#ffc400', '#14202b'),
  office: svg(
    28,
    28,
    '<path d="M3 13 14 3l11 10v12H3z" fill="#12713b" stroke="#fff" stroke-width="2" stroke-linejoin="round"/><path d="m15.5 9-5 7H14l-1.5 6 5-7.5H14z" fill="#fff"/>',
  ),
  officeChosen: svg(
    36,
    36,
    '<path d="M4 17 18 4l14 13v15H4z" fill="#ffc400" stroke="#fff" stroke-width="2" stroke-linejoin="round"/><path d="m20 11.5-6.5 9H18L16 28l6.5-9.5H18z" fill="#14202b"/>',
  ),
  /** The user, facing up; its rim is seen around a mark that stands on the same spot. */
  me: svg(
    52,
    52,
    '<circle cx="26" cy="28" r="21" fill="#1a73e8" fill-opacity=".22" stroke="#1a73e8" stroke-width="2"/><path d="M26 0l9 13H17z" fill="#1a73e8" stroke="#fff"/><circle cx="26" cy="28" r="8" fill="#1a73e8" stroke="#fff" stroke-width="3"/>',
  ),
}
