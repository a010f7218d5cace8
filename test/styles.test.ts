import { expect, test } from 'vitest'

const pages = import.meta.glob<string>('/src/**/*.vue', { query: '?raw', import: 'default', eager: true })

test('no two components give their styles the same name', () => {
  // all styles hold for the whole client: the second component of a name changes the looks of the first
  const owners = new Map<string, string[]>()
  for (const [path, page] of Object.entries(pages)) {
    const names = page.split('<style>')[1]?.matchAll(/^\.([\w-]+)(?=,| \{)/gm) ?? []
    for (const name of new Set([...names].map(found => found[1]))) owners.set(name, [...(owners.get(name) ?? []), path])
  }
  expect(owners.size).toBeGreaterThan(20)
  expect([...owners].filter(([, paths]) => paths.length > 1)).toEqual([])
})
