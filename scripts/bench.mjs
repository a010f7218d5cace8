// npm run bench: how fast the built client is, in headless Chromium. Each figure stands beside its limit; a broken
// limit ends with an error. `npm run bench -- list` runs the measures with that word in their name.
import { mkdtempSync, readdirSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { basename, join } from 'node:path'
import { build, installBrowser, installPackages, readTypeScript, root, startDemo, tool } from './setup.mjs'

installPackages()
await readTypeScript()
const { measures } = await import('./bench/measures.mjs')
const executablePath = await installBrowser()
if (!executablePath) {
  console.error('No Chromium found: install it, or name it in CHROMIUM.')
  process.exit(1)
}
// SITE names another build of the client
if (!process.env.SITE) build()
const folder = mkdtempSync(join(tmpdir(), 'bench-'))
for (const file of readdirSync(join(root, 'scripts/bench/pages')).filter(name => name.endsWith('.html'))) {
  const page = basename(file, '.html')
  const options = ['--config', 'scripts/bench/vite.config.mjs', '--mode', page, '--outDir', join(folder, page)]
  tool('vite/bin/vite.js', ['build', ...options], { NODE_ENV: 'production' })
}

const client = await startDemo(process.env.SITE ?? join(root, 'dist'))
const pages = await startDemo(folder)
const { chromium } = await import('playwright-core')
const browser = await chromium.launch({ executablePath })

const valueAt = (values, part) => values.toSorted((a, b) => a - b)[Math.floor(values.length * part)]
/**
 * Whatever else the machine does can only slow a run. So where the client is held against a bare page, the best run of
 * each counts, and a limit that seems broken is measured on. Where the processor is `slowed` on purpose, some runs
 * escape that: the best quarter does not count.
 */
function judge(results, { times, limit, enough = Infinity, atLeast, slowed }) {
  const best = atLeast ? Math.max : Math.min
  function counting(values) {
    if (!times) return valueAt(values, 1 / 2)
    return slowed ? valueAt(values, 1 / 4) : best(...values)
  }
  const figure = counting(results.map(result => result.figure))
  const base = times && counting(results.map(result => result.against))
  const allowed = limit ?? Math.min(base * times, enough)
  return { figure, base, allowed, holds: atLeast ? figure >= allowed : figure <= allowed }
}
const rounded = value => (value < 10 ? value.toFixed(1) : Math.round(value))

let broken = 0
const wanted = process.argv.slice(2)
try {
  for (const measure of measures) {
    const { name, unit, runs, run, times, atLeast } = measure
    if (wanted.length && !wanted.some(word => name.includes(word))) continue
    const results = []
    const most = times ? runs * 4 : runs
    while (results.length < runs || (results.length < most && !judge(results, measure).holds))
      results.push(await run({ browser, client: client.url, pages: pages.url }))
    const { figure, base, allowed, holds } = judge(results, measure)
    if (!holds) broken++
    const ratio = times ? ` (${(figure / base).toFixed(2)} times ${rounded(base)} ${unit}, allowed ${times})` : ''
    const word = atLeast ? 'at least' : 'at most'
    console.log(
      `${holds ? 'ok    ' : 'BROKEN'} ${name}: ${rounded(figure)} ${unit}, ${word} ${rounded(allowed)}${ratio}`,
    )
  }
} finally {
  await browser.close()
  client.stop()
  pages.stop()
  rmSync(folder, { recursive: true })
}
process.exitCode = broken ? 1 : 0
