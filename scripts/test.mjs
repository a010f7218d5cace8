// npm test: formatting, lint, types, tests, and the main roads in a real browser.
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { attempt, build, findBrowser, installPackages, root, tool } from './setup.mjs'

installPackages()
const browser = findBrowser(true)
if (!browser && process.env.CI === 'true') {
  console.error('No Chromium found, and in CI the browser tests are not left out. Install it, or name it in CHROMIUM.')
  process.exit(1)
}
tool('prettier/bin/prettier.cjs', ['--check', '--log-level', 'warn', '.'])
tool('oxlint/bin/oxlint', ['--quiet'])
tool('vue-tsc/bin/vue-tsc.js', ['--noEmit'])
build()
const report = kind => join(root, 'node_modules', '.cache', `tests-${kind}.json`)
const test = (kind, ...options) => {
  const reports = ['--reporter=default', '--reporter=json', `--outputFile.json=${report(kind)}`]
  return attempt('vitest/vitest.mjs', ['run', '--project', kind, ...reports, ...options], { CHROMIUM: browser ?? '' })
}
// one after the other: a browser that waits for a busy machine looks like one that waits for the client. A road that
// still ran out of time may be walked once more, and is then marked in the report (retry x1)
const kinds = ['unit', ...(browser ? ['browser'] : [])]
const passed = [test('unit'), !browser || test('browser', '--maxWorkers=3', '--maxConcurrency=3', '--retry=1')].every(
  Boolean,
)
if (!browser) console.log('No Chromium found: the browser tests were left out. Install it, or name it in CHROMIUM.')
const results = kinds.map(kind => JSON.parse(readFileSync(report(kind), 'utf8')))
const sum = member => results.reduce((total, result) => total + result[member], 0)
console.log(`${sum('numPassedTests')} passed, ${sum('numFailedTests')} failed`)
process.exit(passed ? 0 : 1)
