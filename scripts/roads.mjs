// npm run roads: walks every road that saves something, cut at each of its requests.
import { installPackages, tool } from './setup.mjs'

installPackages()
process.env.ROADS = 'all'
tool('vitest/vitest.mjs', ['run', '--project', 'unit', 'roads.test'])
