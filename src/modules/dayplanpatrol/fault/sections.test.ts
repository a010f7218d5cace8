import { expect, test } from 'vitest'
import { sections, sectionText, towerString } from './sections'

const towers = (numbers: number[]) => numbers.map(number => ({ id: `t${number}`, towerNo: String(number) }))
const line = [1, 2, 3, 4, 5, 6, 7, 8]

test.each([
  [line, [8, 1, 2, 3], '1-3,8', 't1_1,t2_1,t3_1,t8_2'],
  [line, [1, 3, 4], '1,3-4', 't1_1,t3_2,t4_2'],
  [[1, 10, 11], [1, 10], '1-10', 't1_1,t10_1'],
  [line, [2, 40], '2', 't2_1'],
  [line, [], '', ''],
])('of the listed %j, the towers %j are "%s"', (listed, chosen, text, sent) => {
  const found = sections(towers(listed), towers(chosen))
  expect({ text: sectionText(found), sent: towerString(found) }).toEqual({ text, sent })
})
