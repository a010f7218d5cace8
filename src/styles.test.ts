import { expect, test } from 'vitest'

const sources = import.meta.glob<string>('/src/**/*.{vue,css}', { query: '?raw', import: 'default', eager: true })
/** The properties that a file's styles set; variables and those of one browser alone are left out. */
function propertiesIn(path: string) {
  const text = sources[path]
  const styles = path.endsWith('.css') ? text : (/<style[^]*/.exec(text)?.[0] ?? '')
  return [...styles.matchAll(/^\s+([a-z][a-z-]*):\s/gm)].map(([, property]) => property)
}

test('styles set properties that exist: a browser passes over any other in silence', () => {
  const known = document.createElement('p').style
  const all = Object.keys(sources).flatMap(path => propertiesIn(path).map(property => ({ path, property })))
  expect(all.length).toBeGreaterThan(1000)
  expect(all.filter(({ property }) => !(property in known))).toEqual([])
})
