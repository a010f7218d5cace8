import { readFile } from 'node:fs/promises'
import { Reply } from './answers'
import type { World } from './world'

/** The client's page, with the script of the demo phone ahead of the client's own scripts. */
export const withPhone = (page: Reply) =>
  new Reply(page.status, String(page.body).replace('<head>', '<head><script src="phonePage.js"></script>'), page.type)

export async function phoneScript({ lines }: World) {
  const known = lines.map(({ id, name, towers }) => ({
    id,
    name,
    towers: towers.map(({ towerNo, jdgps, wdgps }) => ({ no: towerNo, at: [Number(jdgps), Number(wdgps)] })),
  }))
  const script = await readFile(new URL('phonePage.js', import.meta.url), 'utf8')
  return new Reply(200, `window.demoLines = ${JSON.stringify(known)}\n${script}`, 'text/javascript; charset=utf-8')
}
