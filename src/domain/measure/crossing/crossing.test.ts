import { expect, test } from 'vitest'
import { enter } from '@/kit/form/fields'
import { calculateDcDistance, type Crossing, heightBetween, judgeClearance, theodoliteReadings } from './clearance'
import { checknum, rangefinderFields } from './fields'

test.each([
  ['50,5,0,0,15,30,0', '9.492'],
  ['100,10,0,0,8,0,0', '-3.579'],
  ['50,10,0,0,20,0,0', '9.382'],
  ['80,5,12,36,15,30,0', '14.891'],
  ['6.9995,0,0,0,45,0,0', '7.000'],
  ['6.9995,45,0,0,0,0,0', '-7.000'],
  ['50,-5,30,0,15,30,0', '18.681'],
  ['50,-0,30,0,0,0,0', '0.436'],
  ['50,5,0,,15,30,0', ''],
  ['abc,5,0,0,15,30,0', ''],
  ['50,5,0,0,89,60,0', ''],
])('a theodolite that reads %s gives "%s"', (typed, clearance) => {
  const readings = Object.fromEntries(typed.split(',').map((text, at) => [theodoliteReadings[at], text]))
  expect(calculateDcDistance(readings)).toBe(clearance)
})

test.each([
  ['12.5', '3', '9.5'],
  ['25.36', '12.1', '13.3'],
  ['10.05', '7', '3.1'],
  ['7', '10.05', '-3.1'],
  ['30', undefined, '30.0'],
  ['', '', '0.0'],
  [undefined, undefined, ''],
  ['abc', '12', ''],
])('a conductor at %s over an object of %s clears it by "%s"', (ddjl, bkywgd, clearance) =>
  expect(heightBetween({ ddjl, bkywgd })).toBe(clearance),
)

test('a height that is no number is not 0: there is no clearance until it is typed, or left empty on purpose', () => {
  const fields = rangefinderFields()
  const height = fields.find(({ key }) => key === 'bkywgd')!
  const crossing: Crossing = { ddjl: '12.5' }
  for (const [typed, clearance] of [
    ['.', ''],
    ['', '12.5'],
    ['.', ''],
    ['5.6', '6.9'],
  ]) {
    enter(height, crossing, typed)
    height.onLeave!(crossing)
    expect(heightBetween(crossing)).toBe(clearance)
  }
})

test('of two heights that are no number, the second does not count as 0 when the first is typed anew', () => {
  const crossing: Crossing = {}
  for (const [key, typed, clearance] of [
    ['bkywgd', '五米', ''],
    ['ddjl', '-', ''],
    ['ddjl', '12.5', ''],
    ['bkywgd', '5.6', '6.9'],
  ]) {
    const height = rangefinderFields().find(field => field.key === key)!
    enter(height, crossing, typed)
    height.onLeave!(crossing)
    expect(heightBetween(crossing)).toBe(clearance)
  }
})

test.each([
  ['7.000', '7', '1 合格'],
  ['6.999', 7, '0 不合格'],
  ['10.0', '9', '1 合格'],
  ['-3.579', '0.5', '0 不合格'],
  ['7.0', '', '2 未配置规程数据'],
  ['7.0', '七米', '2 未配置规程数据'],
  ['', '7', undefined],
])('a clearance of "%s" under a rule of "%s" is %s', (clearance, protocol, expected) => {
  const verdict = judgeClearance(clearance, protocol)
  expect(verdict && `${verdict.code} ${verdict.text}`).toBe(expected)
})

test.each([
  ['007', '07'],
  ['0.5', '0.5'],
  ['0', '0'],
  ['1234567890.129', '123456789.12'],
  ['12a3', '12'],
  ['-5', ''],
])('"%s" typed at the theodolite leaves "%s"', (typed, left) => expect(checknum(typed)).toBe(left))
