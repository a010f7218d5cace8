/*
 * Checks how many cells of a strip are done, and the state of its last cell, for numbers, a text
 * and no value at all.
 */
import { expect, test } from 'vitest'
import { stripCells } from './strip'

// The last cell needs a value beyond the length: 14 of 14 fills 13, 15 fills all 14. '5.2' fills
// five, as 5 < 5.2.
test.each([
  [0, 29, 0, 'none'],
  [undefined, 24, 0, 'none'],
  [0.2, 29, 0, 'open'],
  [3, 29, 2, 'open'],
  ['5.2', 24, 5, 'open'],
  [14, 14, 13, 'open'],
  [15, 14, 14, 'done'],
  [31, 29, 29, 'done'],
])('a strip of %s in %d cells fills %d, and its last is %s', (value, length, done, last) => {
  const cells = stripCells(value, length)
  expect(cells).toHaveLength(length)
  expect({ done: cells.filter(cell => cell === 'done').length, last: cells.at(-1) }).toEqual({ done, last })
})
