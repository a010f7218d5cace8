import { expect, test, vi } from 'vitest'
import { ref } from 'vue'
import { type TickRules, ticks } from './ticks'

/** A drone's pass by a tower. */
interface Pass {
  id: string
  tower: string
}
const passes: Pass[] = [
  { id: 'a', tower: '1' },
  { id: 'b', tower: '2' },
  { id: 'c', tower: '1' },
  { id: 'd', tower: '3' },
]
function ticking(rules: Partial<TickRules<Pass>> = {}) {
  const rows = ref(passes)
  const tell = vi.fn()
  const made = ticks(() => rows.value, { key: row => row.id, tell, ...rules })
  /** "dab" taps d, a and b. */
  const tap = (ids: string) => [...ids].forEach(id => made.tap(passes.find(row => row.id === id)!))
  return { rows, tell, made, tap, chosen: () => made.chosen.map(row => row.id).join('') }
}
const sameTower = (row: Pass) => passes.filter(other => other.tower === row.tower)
const onePerTower = (row: Pass, chosen: readonly Pass[]) =>
  chosen.some(other => other.tower === row.tower) ? '同一杆塔只能选一条' : undefined

test.each<[string, Partial<TickRules<Pass>>, string, string]>([
  ['in the order of the list', {}, 'dab', 'abd'],
  ['in the order of the taps', { order: 'tap' }, 'dabaa', 'dba'],
  ['with their partners', { order: 'tap', partners: sameTower }, 'cb', 'cab'],
  ['and unticked with them', { partners: sameTower }, 'cba', 'b'],
  ['unless they are refused', { refuse: onePerTower }, 'acb', 'ab'],
])('rows are chosen %s', (_, rules, taps, expected) => {
  const { tap, chosen } = ticking(rules)
  tap(taps)
  expect(chosen()).toBe(expected)
})

test('ticking all passes over what is refused, and a second tap takes all away', () => {
  const { made, tap, chosen, tell } = ticking({ refuse: onePerTower })
  made.tapAll()
  expect(chosen()).toBe('abd')
  expect(tell).not.toHaveBeenCalled()
  tap('c')
  expect(tell).toHaveBeenCalledWith('同一杆塔只能选一条')
  made.tapAll()
  expect(chosen()).toBe('')
})

test('ticking all takes only the rows that it may, also from those that are ticked', () => {
  const { made, tap, chosen } = ticking({ inAll: row => row.id !== 'b' })
  tap('b')
  made.tapAll()
  expect(chosen()).toBe('acd')
  made.tapAll()
  expect(chosen()).toBe('')
})

test('ticks outlast a new load and a further page; a row that is gone is not chosen', () => {
  const { rows, made, chosen } = ticking({ order: 'tap' })
  made.tapAll()
  expect(made.all).toBe(true)
  rows.value = [...passes.slice(1).map(row => ({ ...row })), { id: 'e', tower: '4' }]
  expect(chosen()).toBe('bcd')
  expect(made.all, 'the new row is not ticked').toBe(false)
})
