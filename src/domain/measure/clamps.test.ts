import { expect, test } from 'vitest'
import { gaps } from '@/kit/form/fields'
import { type Clamp, clampCaveat, crimpParts, type Fitting, judgeClamp, layoutOfGrade, layoutOfSizes } from './clamps'

const square: Clamp = { checkType: '5', weldingLeftu: '45', weldingRigtu: '9.5', weldingLeftd: '45.2' }

test.each<[Fitting, Clamp, string | undefined]>([
  ['3', { weldingSize: '45.20' }, '1'],
  ['3', { weldingSize: '45.21' }, '2'],
  ['3', { weldingSize: '' }, undefined],
  ['3', { weldingSize: 'abc' }, undefined],
  ['3', { weldingSize: '45', oppositeCrimping: '' }, undefined],
  ['1', { ...square, weldingRigtd: '45.2' }, '1'],
  ['2', { ...square, weldingRigtd: '45.21' }, '2'],
  ['1', square, undefined],
  ['1', { checkType: '5', weldingLeftu: '46' }, '2'],
  ['1', { ...square, weldingRigtd: '45', weldingSize: '99' }, '1'],
  ['1', { weldingSize: '45' }, undefined],
  ['4', { weldingSize: '99' }, undefined],
])('fitting %s with %j under an S of 45.2 is %s', (status, clamp, code) =>
  expect(judgeClamp(status, { oppositeCrimping: '45.2', ...clamp })?.code).toBe(code),
)

test.each([
  ['4.52', '压接尺寸数值少见，请核对单位和小数点。'],
  ['452', '压接尺寸数值少见，请核对单位和小数点。'],
  ['44', ''],
])('of a size of %s under an S of 45.2 is said "%s"', (weldingSize, caveat) =>
  expect(clampCaveat('3', { weldingSize, oppositeCrimping: '45.2' })).toBe(caveat),
)

test.each([
  ['110kV', ['']],
  // nobody knows how many conductors its bundle has
  [undefined, []],
  ['', []],
  ['220kV', ['左', '右', '上', '下']],
  ['交流500kV', ['左上', '右上', '左下', '右下']],
  ['510kV', ['左上', '右上', '左下', '右下']],
  ['750kV', ['左上', '右上', '左中', '右中', '左下', '右下']],
  ['±800kV', ['左上', '右上', '左中上', '右中上', '左中下', '右中下', '左下', '右下']],
])('a line of %s is asked for its sizes in their order, and then for S', (grade, places) => {
  const clamp: Clamp = { checkType: layoutOfGrade(grade) }
  const { fields } = crimpParts('1', clamp)[0]
  expect(gaps(fields, clamp).map(([, text]) => text)).toEqual([
    ...places.map(place => `请输入压接尺寸${place && ` (${place})`}！`),
    '请输入压接后对边尺寸S！',
  ])
  if (places.length)
    expect(layoutOfSizes(Object.fromEntries(fields.map(({ key }) => [key, '45'])))).toBe(clamp.checkType)
})
