import { expect, test } from 'vitest'
import { fates, type Road, walk } from './roads'

const files = import.meta.glob<Road[]>('/src/modules/**/roads.ts', { import: 'roads', eager: true })
const roads = Object.values(files).flat()

test.each(roads.map(road => [road.name, road] as const))('%s', async (_, road) => {
  const { requests, ...whole } = await walk(road)
  expect(whole, 'uncut').toMatchObject({ waiting: [], drafts: [], stuck: undefined, falselySaved: undefined })
  expect(whole.come.length, 'it stores something').toBeGreaterThan(0)
  const tried = new Set<string>()
  for (const [at, request] of requests.entries()) {
    // what is asked again and again is cut once; each thing that is sent, every time
    if (request.startsWith('GET') && tried.has(request)) continue
    tried.add(request)
    for (const fate of fates) {
      // a file of which no server can say whether it is there comes twice rather than never
      if (fate.startsWith('arrives') && road.untold?.startsWith(request)) continue
      const { requests: _, ...end } = await walk(road, { at, fate })
      expect.soft(end, `${request} ${fate}`).toEqual(whole)
    }
  }
})
