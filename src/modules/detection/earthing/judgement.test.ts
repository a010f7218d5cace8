import { expect, test } from 'vitest'
import { corrected, judge, type Readings, shownPoints } from './judgement'

const tower = (towerType: string, [gaugeda, gaugedb, gaugedc, gaugedd]: string[], more?: Readings): Readings => ({
  towerType,
  gaugeda,
  gaugedb,
  gaugedc,
  gaugedd,
  design: '15',
  jjxs: '1.5',
  ...more,
})

test.each([
  ['10', '1.5', '15.00'],
  ['', '1.5', ''],
  ['十', '1.5', ''],
  ['.5', '1.8', '0.90'],
  ['6.25', '1.7', '10.63'],
  // halves that a double holds a little too low
  ['6.67', '1.5', '10.00'],
  ['0.15', '1.5', '0.22'],
  ['7.175', '1.4', '10.04'],
])('%s times %s is corrected to "%s"', (measured, jjxs, expected) => {
  expect(corrected(measured, jjxs)).toBe(expected)
})

test.each<[string, Readings, string]>([
  ['at the design value', tower('1', ['10']), '0'],
  ['rounded down to it', tower('1', ['10.003']), '0'],
  ['a hundredth above it', tower('1', ['10.004']), '1'],
  ['half a hundredth above it, which a double holds a little too low', tower('1', ['6.67'], { design: '10' }), '0'],
  ['compared as numbers, not as texts', tower('1', ['6']), '0'],
  ['a reading of zero', tower('1', ['0']), '1'],
  ['one that is corrected to zero', tower('1', ['0.003']), '1'],
  ['type 1 is judged by A alone', tower('1', ['5', '99', '99', 'x']), '0'],
  ['type 3 by A and B', tower('3', ['5', '5', '99', '0']), '0'],
  ['type 3 fails by B', tower('3', ['5', '11']), '1'],
  ['type 4 by A', tower('4', ['5']), '0'],
  ['type 4 by what was typed before', tower('4', ['5', '', '', '11']), '1'],
  ['type 2 by C', tower('2', ['5', '5', '0', '5']), '1'],
  ['type 6 by D', tower('6', ['5', '5', '5', '11']), '1'],
  ['a tower without a design value', tower('1', ['0.5'], { design: '' }), '1'],
  ['a point left out', tower('5', ['5', '', '5', '5']), '0'],
])('%s', (_, readings, gaugeflag) => {
  expect(judge(readings)).toEqual({ gaugeflag })
})

test.each<[Readings, string]>([
  [tower('', []), '请选择杆塔结构类型！'],
  [tower('5', ['', ' ']), '请填写接地电阻值！'],
  [tower('1', ['', '5']), '请填写接地电阻值！'],
  [tower('4', ['', '5']), '请填写接地电阻值！'],
  [tower('7', ['5']), '请选择杆塔结构类型！'],
  [tower('5', ['5', '5,2']), '接地电阻值B不是有效的数字！'],
  [tower('1', ['-20']), '接地电阻值A不是有效的数字！'],
  [tower('1', ['.']), '接地电阻值A不是有效的数字！'],
  [tower('1', ['5'], { jjxs: '' }), '季节系数应在1.4到1.8之间！'],
  [tower('1', ['5'], { jjxs: '1.3' }), '季节系数应在1.4到1.8之间！'],
  [tower('1', ['5'], { design: '≤10' }), '设计电阻值不是有效的数字！'],
])('no verdict for %o', (readings, lacks) => {
  expect(judge(readings)).toEqual({ lacks })
})

test('a tower shows the points of its type, and any that holds a value', () => {
  const shown = (type: string, ...values: string[]) => shownPoints(tower(type, values)).join('')
  const byType = ['1', '2', '3', '4', '5', '6', '7'].map(type => [type, shown(type)])
  expect(Object.fromEntries(byType)).toEqual({ 1: 'a', 2: 'abcd', 3: 'ab', 4: 'a', 5: 'abcd', 6: 'abcd', 7: '' })
  expect(shown('4', '', '', '11')).toBe('ac')
})
