import { expect, test } from 'vitest'
import { clearance } from './clearance'

test.each([
  ['8.25', '0', '8.3'],
  ['15.6', '7.15', '8.4'],
  ['5', '7.25', '-2.3'],
  ['12', '12.04', '-0.0'],
  ['', '  ', '0.0'],
  ['12.5', '', '12.5'],
  ['', '3', '-3.0'],
  [' +1.2e1 ', '.5', '11.5'],
])('"%s" above "%s" leaves %s', (ddjl, bkywgd, jkjj) => {
  expect(clearance({ ddjl, bkywgd })).toEqual({ jkjj })
})

test.each([
  ['abc', 'abc', 'ddjl', '导线对地最近距离为数字'],
  ['0x10', '1', 'ddjl', '导线对地最近距离为数字'],
  ['12', '3米', 'bkywgd', '被跨物高度'],
])('"%s" above "%s" leaves no number', (ddjl, bkywgd, bad, says) => {
  expect(clearance({ ddjl, bkywgd })).toEqual({ bad, says })
})
