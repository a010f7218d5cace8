// npm test: formatting, lint, types, tests, and the main roads in a real browser.
import { build, findBrowser, installPackages, tool } from './setup.mjs'

installPackages()
const browser = findBrowser(true)
tool('prettier/bin/prettier.cjs', ['--check', '--log-level', 'warn', '.'])
tool('oxlint/bin/oxlint', ['--quiet'])
tool('vue-tsc/bin/vue-tsc.js', ['--noEmit'])
build()
if (!browser) console.log('No Chromium found: the browser tests are left out. Install it, or name it in CHROMIUM.')
tool('vitest/vitest.mjs', ['run', ...(browser ? [] : ['--project', 'unit'])], { CHROMIUM: browser ?? '' })
