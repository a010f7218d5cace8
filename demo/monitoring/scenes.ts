/*
 * Draws the camera pictures as SVG and stores them among the world's uploads, where the demo's
 * devices and alarms refer to them by path. Each picture is the shared corridor with one scene's
 * drawing on top.
 */
import { extendWorld } from '../world'

/** What the cameras see: a corridor below the line, and what must not be there. */
const corridor = `<path d="M0 0h640v360H0z" fill="#c4dcec"/><path d="M0 210q160-40 330-14t310-20v184H0z" fill="#7c9f62"/>
  <path d="M250 360 318 196h14l70 164z" fill="#a9bd7e"/>
  <path fill="none" stroke="#46525c" stroke-width="3" d="M306 204l15-96 4-34 4 34 15 96M296 108h58M300 128h50M312 160l26 44m0-44-26 44"/>
  <path fill="none" stroke="#2c343b" stroke-width="1.5" d="M0 40q180 78 296 68M354 108q120 0 286-84M0 84q170 56 300 44M350 128q130-4 290-66"/>`
const found = {
  clear: '',
  crane: `<path d="M420 300h96v26h-96z" fill="#e0a100"/><circle cx="440" cy="330" r="11"/><circle cx="496" cy="330" r="11"/>
    <path fill="none" stroke="#e0a100" stroke-width="9" d="M470 300 366 120"/><path stroke="#222" d="M366 120v70"/>`,
  fire: `<path d="M120 300q-34-42 8-82 0 26 16 30-2-36 22-56 2 40 26 62 18 28-4 46z" fill="#e4572e"/>
    <path d="M150 200q-40-40 4-78t-4-90h66q-30 44 2 88t-26 80z" fill="#8b9299" opacity=".7"/>`,
  nest: `<path d="M288 100q36 26 74 0l-8 20q-28 12-58 0z" fill="#6d4c2f"/><path stroke="#6d4c2f" stroke-width="3" d="M280 98l90 18M372 96l-88 22"/>`,
}
/**
 * 'clear' must stay first: the camera pictures choose a finding by index 1 to 3. A scene added
 * here also needs its drawing in found.
 */
export const scenes = ['clear', 'crane', 'fire', 'nest'] as const
export const sceneFile = (scene: (typeof scenes)[number]) => `/monitoring/${scene}.svg`
extendWorld(({ uploads }) => {
  for (const scene of scenes) {
    // Both drawings use 640 by 360 units, shown at twice that size. The scene comes after the
    // corridor and so covers it.
    const picture = `<svg xmlns="http://www.w3.org/2000/svg" width="1280" height="720" viewBox="0 0 640 360">${corridor}${found[scene]}</svg>`
    // Stored under the path that sceneFile gives out, so that both sides stay in step.
    uploads.set(sceneFile(scene), { type: 'image/svg+xml', content: Buffer.from(picture) })
  }
})
