// npm run where -- 巡视记录: finds screens by their title, their state, the name in the menu, or a request's path, or by a
// part of them. It tells each one's file, who has it in his menu, and what opens it.
import { readFileSync } from 'node:fs'
import { basename, dirname, join, relative } from 'node:path'
import { installPackages, listFiles, readTypeScript, root } from './setup.mjs'

installPackages()
// in `npm run where ... | head`, `head` stops reading before the end
process.stdout.on('error', () => process.exit())
const wanted = process.argv.slice(2).join(' ')
if (!wanted) {
  console.error('What are you looking for? npm run where -- 巡视记录')
  process.exit(1)
}

const files = listFiles(['src']).filter(file => /\.(ts|vue)$/.test(file) && !file.endsWith('.test.ts'))
const texts = new Map(files.map(file => [file, readFileSync(join(root, file), 'utf8')]))
const fileAt = path => ['', '.ts', '.vue'].map(ending => path + ending).find(file => texts.has(file))

/** As they stand on the screens: the test that opens every screen writes them down. */
const titles = JSON.parse(readFileSync(join(root, 'test/titles.json'), 'utf8'))

await readTypeScript()
const { screenRows } = await import('./screenRows.ts')
const rowsIn = table => screenRows(table, texts.get(table), fileAt)
/** The states that a table makes from its kinds, and that have no row of their own in it. */
async function madeStates(table) {
  const { screens } = await import(join(root, table))
  const rows = rowsIn(table)
  return Object.entries(screens).flatMap(([name, { params }]) => {
    if (rows.some(row => row.name === name)) return []
    const definition = definitionOf(params.code)
    const file = definition ?? rows.find(({ each }) => each?.test(name))?.file ?? table
    return { name, file, code: params.code, isWhole: !!definition }
  })
}
/** The file that describes a kind whole: `export const slant = defineKind('slant', ...)`. */
function definitionOf(code) {
  const definition = new RegExp(`^export const \\w+ = \\w+(<.*>)?\\('${code}'`, 'm')
  return files.find(file => definition.test(texts.get(file)))
}
await import('../demo/index.ts')
const { makeWorld } = await import('../demo/world.ts')
const { menusOf } = await import('../demo/menus.ts')
const world = makeWorld()
const menus = [...world.people.values()].flatMap(person =>
  [false, true].flatMap(om =>
    menusOf(world, person, om).menuList.flatMap(group =>
      group.menuListForAPP.map(entry => ({
        who: person.loginName,
        group: group.name,
        name: entry.name,
        url: entry.url,
      })),
    ),
  ),
)

/** How exactly a state is the one that is wanted: 2 for its name in the menu, 1 for its own name or its title. */
function matchOf({ name, title }) {
  const isInMenu = menus.some(entry => entry.url === name && entry.name === wanted)
  const isNamed = [name, title].includes(wanted)
  return 2 * isInMenu + isNamed
}
const tables = files.filter(file => /^src\/modules\/.*\/screens\.ts$/.test(file))
const made = (await Promise.all(tables.map(madeStates))).flat()
const known = [...tables.flatMap(rowsIn).filter(({ name }) => name), ...made]
  .map(state => ({ ...state, title: titles[state.name] ?? '' }))
  .sort((a, b) => matchOf(b) - matchOf(a))
// "/bas/chooseLine", or without its first "/"
const path = wanted.includes('/') && `/${wanted.replace(/^\//, '')}`
const asksFor = path && new Set(files.filter(file => texts.get(file).includes(path)))
/** As far as their paths stand beside the screen, in its own files or in those that they import from its folder. */
function requestsOf({ file }) {
  const ofScreen = [file, file.replace(/\.vue$/, '.ts')].filter(source => texts.has(source))
  const imported = ofScreen.flatMap(source =>
    [...texts.get(source).matchAll(/import \{([^}]*)\} from '(\.[^']+)'/g)].flatMap(([, names, from]) => {
      const text = texts.get(fileAt(join(dirname(source), from))) ?? ''
      const words = names.split(',').map(name => name.trim().split(' ')[0])
      // a file of requests serves several screens: only what is imported counts
      return text.split(/\n(?=export |\/\*\*)/).filter(part => words.some(word => part.includes(` ${word}`)))
    }),
  )
  const paths = [...ofScreen.map(source => texts.get(source)), ...imported].flatMap(
    text => text.match(/(?<=['"`])\/\w+(\/\w+)+/g) ?? [],
  )
  return [...new Set(paths)].slice(0, 12)
}
const withoutEnding = file => file.replace(/\.\w+$/, '')
const shown = new Set()
for (const state of known) {
  const { title } = state
  const entries = menus.filter(entry => entry.url === state.name)
  const names = [state.name, title, ...entries.map(entry => entry.name)]
  // beside a file that describes a kind whole lie those of other kinds
  const isIts = file => (state.isWhole ? file === state.file : dirname(file) === dirname(state.file))
  const asking = asksFor && [...asksFor].filter(isIts)
  if (asksFor ? !asking.length : !names.some(name => name.toLowerCase().includes(wanted.toLowerCase()))) continue
  shown.add(withoutEnding(state.file))
  const controller = state.file.replace(/\.vue$/, '.ts')
  const beside = controller !== state.file && texts.has(controller) ? ` and ${basename(controller)}` : ''
  console.log(`${state.name}  ${title}\n  ${relative('', state.file)}${beside}`)
  if (asksFor) console.log(`  asked in ${asking.join(', ')}`)
  else if (requestsOf(state).length) console.log(`  asks for ${requestsOf(state).join(', ')}`)
  const people = [...new Set(entries.map(({ who }) => who))].join(', ')
  if (entries.length) console.log(`  menu: ${entries[0].group} > ${entries[0].name} (${people})`)
  // a kind's own rows say what its screens show
  const opener = new RegExp(`['"/]${state.name}['"]|^  ${state.code}: {`, 'm')
  const openers = files.filter(
    file => file !== state.file && !/\/(screens|samples)\.ts$/.test(file) && opener.test(texts.get(file)),
  )
  if (openers.length) console.log(`  named in ${openers.slice(0, 5).join(', ')}${openers.length > 5 ? ' …' : ''}`)
}
// popups, and what several screens share, have no state of their own
const others = files.filter(
  file =>
    !shown.has(withoutEnding(file)) &&
    ["title: '", "('"].some(before => texts.get(file).includes(`${before}${wanted}'`)),
)
if (others.length) console.log(`Also said in ${others.join(', ')}`)
else if (!shown.size) console.log(`Nothing is called ${wanted}.`)
