/*
 * Reads the client's source as text and holds it to rules of the house: which folder may import
 * which, where shared code lies, how styles are named, which calls are allowed. The tests share
 * one list of files and a helper that finds imports by pattern, and several follow those imports
 * from file to file. Offenders are gathered and compared with nothing, so a failure names them. A
 * pattern that matches nothing would pass as well, which is why many tests first demand a minimum
 * number of finds.
 */
import { posix } from 'node:path'
import { expect, test } from 'vitest'
import { parse } from 'vue/compiler-sfc'
import { tables } from '@/modules/tables'
import { screenRows } from '../scripts/screenRows'

/**
 * The glob asks for a folder below `src`, so files lying directly in `src` are not in this list,
 * nor are tests. Paths are kept without the prefix: `/src/core/outbox.ts` becomes
 * `core/outbox.ts`.
 */
const sources = Object.entries(
  import.meta.glob<string>(['/src/*/**/*.{ts,vue}', '!**/*.test.ts'], {
    query: '?raw',
    import: 'default',
    eager: true,
  }),
).map(([path, text]) => ({ path: path.slice('/src/'.length), text }))
const below = (folder: string) => sources.filter(({ path }) => path.startsWith(`${folder}/`))

/** The client's own files that a file imports, by their paths below `src`. */
const importsOf = ({ path, text }: (typeof sources)[number]) =>
  [...text.matchAll(/(?:from |import |import\()'(@\/|\.\.?\/)([^']+)'/g)].map(([, start, rest]) =>
    start === '@/' ? rest : posix.join(posix.dirname(path), start, rest),
  )

// Imports of packages are not looked at, as `importsOf` takes only paths that begin with `@/`,
// `./` or `../`.
test('each floor uses only those below it, and one feature never another', () => {
  // the stand-ins draw pages of their own; only begin.ts knows them
  const floors = ['plugins', 'core', 'kit', 'domain', 'modules', 'standins']
  // A folder missing from the list gets -1, so its files may import from no listed floor; a new
  // top folder has to be entered at its height.
  const floor = (path: string) => floors.indexOf(path.split('/')[0])
  // The slash after the name is required: `modules/home/index.vue` belongs to `home`, while
  // `modules/tables` belongs to no feature and may be imported by all of them.
  const feature = (path: string) => /^modules\/(\w+)\//.exec(path)?.[1]
  const forbidden = (from: string, to: string) =>
    floor(to) > floor(from) || (feature(to) && feature(to) !== feature(from))
  const all = sources.flatMap(file => importsOf(file).map(to => [file.path, to]))
  expect(all.length).toBeGreaterThan(1000)
  expect(all.filter(([from, to]) => forbidden(from, to))).toEqual([])
})

test('what lies in the domain serves several features; what serves one lies there', () => {
  const users = new Map<string, string[]>()
  for (const file of sources)
    for (const to of importsOf(file)) {
      // Imports mostly leave out `.ts` but may have it; without the ending both count for the same
      // file. `.vue` stays.
      const path = to.replace(/\.ts$/, '')
      users.set(path, [...(users.get(path) ?? []), file.path])
    }
  // Climbs from a domain file through the domain files that use it until it meets users outside. A
  // file used by only one other domain file thus still counts as shared if that one serves two
  // features.
  function featuresUsing(path: string) {
    const files = new Set([path])
    // a set goes on with what joins it meanwhile
    for (const file of files)
      if (file.startsWith('domain/')) users.get(file.replace(/\.ts$/, ''))?.forEach(user => files.add(user))
    // `modules/home/index.vue` counts as `modules/home`, but anything in the core just as `core`,
    // so the core is one user however many of its files import the path.
    return new Set(
      [...files].filter(file => !file.startsWith('domain/')).map(file => /^modules\/\w+|^\w+/.exec(file)![0]),
    )
  }
  // the phone's tables are one family
  const shared = below('domain').filter(({ path }) => !path.startsWith('domain/local/'))
  expect(shared.filter(({ path }) => featuresUsing(path).size < 2).map(({ path }) => path)).toEqual([])
})

test('the core names no screen but those of the login, and the homes', () => {
  const allowed = /^(modifyPassword|index|indexForShengji|offlineIndex)$/
  // in the core these are plain words
  const words = /^(face|message|position)$/
  const names = new Set(tables.flatMap(Object.keys).filter(name => !allowed.test(name) && !words.test(name)))
  // Looks for a whole quoted word with or without a leading slash, so both `'name'` and `'/name'`
  // are found, but not a name inside a longer text.
  const named = below('core').flatMap(({ path, text }) =>
    [...text.matchAll(/'\/?(\w+)'/g)].filter(([, word]) => names.has(word)).map(([, word]) => `${path}: ${word}`),
  )
  expect(named).toEqual([])
})

test('a table of screens loads nothing with the home, and has its samples beside it', () => {
  const paths = new Set(sources.map(({ path }) => path))
  for (const { path, text } of below('modules').filter(({ path }) => path.endsWith('/screens.ts'))) {
    // Each import at the start of a line is an offence unless it brings types only or comes from
    // the few paths listed. `match` answers null when there is none, and `soft` lets the loop go
    // on to the other tables.
    expect
      .soft(
        text.match(
          /^import (?!type |.* from '(@\/core\/screens|.*State|.*\/(standard|measurement)Kinds|@\/kit\/chart\/library)').*/gm,
        ),
        path,
      )
      .toBeNull()
    expect.soft(paths.has(path.replace(/screens.ts$/, 'samples.ts')), `samples beside ${path}`).toBe(true)
  }
})

test('what loads with the home imports single files of the blocks for forms', () => {
  // Keys are written as imports write them: `modules/index.ts` is found as `modules`,
  // `core/outbox.ts` as `core/outbox`.
  const found = new Map(sources.map(file => [file.path.replace(/(\/index)?\.ts$/, ''), file]))
  const withHome = new Set([
    found.get('modules')!,
    found.get('modules/home/index.vue')!,
    ...below('modules').filter(({ path }) => path.endsWith('/background.ts')),
  ])
  for (const { path, text } of withHome) {
    // Type imports vanish when the client is built, and `import(…)` loads only when it is called,
    // so neither brings a file in with the home.
    const needed = text.replace(/import type [^']*'[^']*'|import\('[^']*'/g, '')
    // The set grows while the outer loop runs over it, so the imports of each file added here are
    // followed as well.
    for (const name of importsOf({ path, text: needed })) if (found.has(name)) withHome.add(found.get(name)!)
  }
  expect(withHome.size).toBeGreaterThan(50)
  expect([...withHome].map(({ path }) => path).filter(path => /^kit\/\w+\/index.ts$/.test(path))).toEqual([])
})

test('`npm run where` tells the file of each screen', () => {
  const files = new Set(sources.map(({ path }) => `src/${path}`))
  // Tries the path as it stands, then with each ending, and answers undefined if no source fits.
  const fileAt = (path: string) => ['', '.ts', '.vue'].map(ending => path + ending).find(file => files.has(file))
  const rows = below('modules')
    .filter(({ path }) => path.endsWith('/screens.ts'))
    .flatMap(({ path, text }) => screenRows(`src/${path}`, text, fileAt))
  expect(rows.length).toBeGreaterThan(500)
  expect(rows.filter(({ file }) => file.endsWith('/screens.ts'))).toEqual([])
})

test('the docs name files that are there', () => {
  const docs = import.meta.glob<string>('/docs/**/*.md', { query: '?raw', import: 'default', eager: true })
  const named = Object.entries(docs).flatMap(([doc, text]) =>
    [...text.matchAll(/[\w./-]+\.(ts|vue)\b/g)].map(([name]) => ({ doc, name })),
  )
  expect(named.length).toBeGreaterThan(100)
  // The slash in front makes whole names match: `box.ts` does not pass because `outbox.ts` exists.
  // Docs may give any tail of the path.
  const isThere = (name: string) => sources.some(({ path }) => `/src/${path}`.endsWith(`/${name}`))
  // that one is the shell's
  expect(named.filter(({ name }) => name !== 'capacitor.config.ts' && !isThere(name))).toEqual([])
})

test('a page fills only slots that its block has: the types let any other pass, and it is not drawn', () => {
  const pages = sources.filter(({ path }) => path.endsWith('.vue'))
  // Blocks are known by file name alone, which must equal the tag used in a template; of two files
  // with one name the later counts.
  const blocks = new Map(pages.map(({ path, text }) => [posix.basename(path, '.vue'), text]))
  const filled: [path: string, slot: string, block: string][] = []
  function read(path: string, node: any) {
    for (const child of node.children ?? []) {
      // `#foot` is parsed as a directive called `slot` with the argument `foot`; a child without
      // one goes to the default slot, which is not checked.
      const slot = child.props?.find((prop: any) => prop.name === 'slot')?.arg?.content ?? 'default'
      // `node` is the parent here, so the slot is held against the block directly around the
      // child.
      if (slot !== 'default' && blocks.has(node.tag)) filled.push([path, slot, node.tag])
      read(path, child)
    }
  }
  for (const { path, text } of pages) read(path, parse(text).descriptor.template?.ast)
  expect(filled.length).toBeGreaterThan(100)
  const has = (block: string, slot: string) => new RegExp(`<slot\\b[^>]*\\bname="${slot}"`).test(blocks.get(block)!)
  expect(filled.filter(([, slot, block]) => !has(block, slot))).toEqual([])
})

test('the styles of a feature hold for its own page only', () => {
  const open = below('modules').filter(({ text }) => /<style(?![^>]*scoped)/.test(text))
  expect(open.map(({ path }) => path)).toEqual([])
})

test('no two blocks give their styles the same name', () => {
  // these hold for the whole client: the second component of a name changes the looks of the first
  const owners = new Map<string, string[]>()
  for (const { path, text } of sources) {
    // Only an unscoped `<style>` is read, and in it only a class that stands alone at the start of
    // a line: `.row {` gives `row`, `.row .name {` gives nothing.
    const names = text.split('<style>')[1]?.matchAll(/^\.([\w-]+)(?=,| \{)/gm) ?? []
    // The inner set keeps a file that styles a class twice from looking like two owners.
    for (const name of new Set([...names].map(found => found[1]))) owners.set(name, [...(owners.get(name) ?? []), path])
  }
  expect(owners.size).toBeGreaterThan(30)
  expect([...owners].filter(([, paths]) => paths.length > 1)).toEqual([])
})

test('the oldest web view, Chrome 109, knows all that is called', () => {
  // A method is noticed only if it is listed here, so the list has to grow with the language.
  const younger = /\.(toSorted|toReversed|toSpliced)\(|AbortSignal\.(timeout|any)|(Object|Map)\.groupBy|withResolvers/g
  expect(sources.flatMap(({ path, text }) => (text.match(younger) ?? []).map(call => `${path}: ${call}`))).toEqual([])
})

test('texts are encoded by the core, which replaces half an emoji', () => {
  // `encodeURI` throws on it, and a record with such a text could never leave the phone; a value in an address is no text
  const bare = /(?<!\$\{)\bencodeURI(Component)?\b/
  // `bare` has no `g` flag: with it `test` would remember its position from one text to the next
  // and skip matches.
  const encoding = sources.filter(({ text }) => bare.test(text)).map(({ path }) => path)
  expect(encoding).toEqual(['core/decodedTwice.ts'])
})

test('every form that saves lies on a road, which is cut at each of its requests', () => {
  const roads = Object.entries(
    import.meta.glob<string>('/src/modules/**/roads.test.ts', { query: '?raw', import: 'default', eager: true }),
  ).map(([path, text]) => ({ path: path.slice('/src/'.length), text }))
  // Answers the very object from `sources`, on which the comparison at the end relies, since
  // `walked.has` goes by identity.
  const found = (name: string) => sources.find(({ path }) => [name, `${name}.ts`].includes(path))
  const walked = new Set(roads)
  // a set goes on with what joins it meanwhile; tables of screens lead everywhere
  for (const file of walked)
    for (const name of importsOf(file)) {
      const next = found(name)
      if (next && !next.path.endsWith('screens.ts')) walked.add(next)
    }
  // Fits `= saving(` as well as `= name.saving(`; a form that calls it in another way would not be
  // counted among the forms.
  const saves = /= (?:\w+\.)?saving\(/
  const forms = [...below('modules'), ...below('domain')].filter(({ text }) => saves.test(text))
  expect(forms.length).toBeGreaterThan(80)
  expect(forms.filter(form => !walked.has(form)).map(({ path }) => path)).toEqual([])
})
