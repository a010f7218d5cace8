/*
 * Serves the site from SITE or ../dist, on the port in PORT or 8080, then prints the addresses to
 * open and what whoLogsIn tells about the world.
 */
import { fileURLToPath } from 'node:url'
import { serve } from './server'
import { whoLogsIn } from './welcome'

const site = process.env.SITE ?? fileURLToPath(new URL('../dist', import.meta.url))
const { url, world } = await serve(site, Number(process.env.PORT ?? 8080))
console.log(`\n  ${url}\n`)
console.log(`  ${url}/?phone  with a phone that stands at a tower and walks along the line\n`)
console.log(`  ${url}/codes   labels and person codes to scan, from the screen or as saved pictures\n`)
console.log(whoLogsIn(world))
