// npm test: formatting, lint, types, and all tests, the browser's too. `npm test -- modules/ledger` checks a folder.
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { installBrowser, installPackages, listFiles, root } from './setup.mjs'

const installing = installBrowser()
installPackages()
const cache = join(root, 'node_modules', '.cache')
const words = process.argv.slice(2).map(word => word.replace(/^src\/|\/$/g, ''))
const folders = words.flatMap(word => [`src/${word}`, word]).filter(path => existsSync(join(root, path)))

const parts = []
/** Runs a program beside the others. What a quiet one writes is shown when it has failed. */
async function part(name, args, { quiet = true, env = {} } = {}) {
  const begun = Date.now()
  const stdio = ['ignore', ...Array(2).fill(quiet ? 'pipe' : 'inherit')]
  const running = spawn(process.execPath, args, { cwd: root, env: { ...process.env, ...env }, stdio })
  let output = ''
  for (const stream of [running.stdout, running.stderr]) stream?.on('data', text => (output += text))
  const [code] = await once(running, 'close')
  parts.push(`${name} ${Math.round((Date.now() - begun) / 1000)} s${code ? ' (FAILED)' : ''}`)
  if (code && output) console.error(output)
  return !code
}
const program = file => join(root, 'node_modules', ...file.split('/'))

const where = folders.length ? folders : ['.']
const checks = [
  part('format', [program('prettier/bin/prettier.cjs'), '--check', '--cache', '--log-level', 'warn', ...where]),
  part('lint', [program('oxlint/bin/oxlint'), '--quiet', ...where]),
  part('types', [
    program('vue-tsc/bin/vue-tsc.js'),
    '--noEmit',
    '--incremental',
    '--tsBuildInfoFile',
    join(cache, 'types.json'),
  ]),
]

const report = join(cache, 'tests.json')
async function tests() {
  const build = `import('./scripts/setup.mjs').then(({ build }) => build())`
  if (!(await part('build', ['--input-type=module', '-e', build]))) return false
  const browser = await installing
  const options = ['--reporter=default', '--reporter=json', `--outputFile.json=${report}`, ...words]
  const env = { CHROMIUM: browser ?? '' }
  if (!browser) options.push('--project=unit')
  else if (listFiles(folders).some(file => file.endsWith('screens.ts'))) {
    options.push('every-screen')
    env.SCREENS = words.join()
  }
  return part('tests', [program('vitest/vitest.mjs'), 'run', ...options], { quiet: false, env })
}
rmSync(report, { force: true })
const tested = await tests()
const hasBrowser = !!(await installing)
const passed = [tested, hasBrowser || process.env.CI !== 'true', ...(await Promise.all(checks))].every(Boolean)

if (!hasBrowser) console.log('No Chromium found: the browser tests were left out. Install it, or name it in CHROMIUM.')
console.log(parts.join(', '))
const { numPassedTests, numFailedTests } = existsSync(report) ? JSON.parse(readFileSync(report, 'utf8')) : {}
console.log(`${numPassedTests ?? 0} passed, ${numFailedTests ?? 0} failed`)
process.exit(passed ? 0 : 1)
