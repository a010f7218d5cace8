import { expect, test } from 'vitest'
import { settled } from '../../../test/client'
import { pagedList } from './pagedList'

test('after a change elsewhere all shown pages are asked for again and the user keeps his place', async () => {
  let rows = Array.from({ length: 9 }, (_, index) => index)
  const seen: number[] = []
  const list = pagedList(async pageNo => {
    seen.push(pageNo)
    return { rows: rows.slice(pageNo * 3 - 3, pageNo * 3), more: pageNo * 3 < rows.length }
  })
  await settled()
  await list.loadMore()
  rows = rows.map(row => row * 10)
  await list.renew()
  expect(list.rows).toEqual([0, 10, 20, 30, 40, 50])
  await list.loadMore()
  expect(list.rows.at(-1)).toBe(80)
  expect(seen).toEqual([1, 2, 1, 2, 3])
})
