/*
 * Puts a drawn pylon into a world's uploads, so that records naming this path have a picture to
 * show.
 */
import { extendWorld } from '../world'

/** What the photos of the first day's records show: `filepath: 'img/photo.jpg'`. */
const tower = `<svg xmlns="http://www.w3.org/2000/svg" width="800" height="600" viewBox="0 0 400 300">
  <path d="M0 0h400v300H0z" fill="#bcd9f0"/><path d="M0 250q120-40 220-8t180-12v70H0z" fill="#6b9455"/>
  <path fill="none" stroke="#46525c" stroke-width="2.5" d="M165 268l27-150 8-88 8 88 27 150-62-44h54l-62 44m8-44 46-42h-38l46 42m-46-42 33-34h-28l33 34
    M145 120h110l-49-16h-12zM158 80h84l-39-14h-6zM145 120v16m110-16v16M158 80v16m84-16v16"/>
  <path fill="none" stroke="#2c343b" d="M0 170q90 0 145-34M255 136q60 40 145 44M0 128q100 0 158-32M242 96q70 40 158 44"/>
</svg>`
// The type stays SVG although the path ends in `.jpg`: uploads are answered with their stored
// type, not one derived from the name.
extendWorld(({ uploads }) => uploads.set('/img/photo.jpg', { type: 'image/svg+xml', content: Buffer.from(tower) }))
