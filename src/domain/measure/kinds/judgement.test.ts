import { expect, test } from 'vitest'
import { stepped } from '@/kit/form/numbers'
import { converted, earthingParts, judgeEarthing } from './earthing'
import { trimmed } from '../measurement'
import { judgeSlant, offsetRate, sumOffset } from './slant'
import { asReals, judgeSubSpans } from './subSpans'

test.each([
  ['1234.567', '123.56'],
  ['97.', '97.'],
  ['.5', '.5'],
  ['0097', '009'],
  ['9.7.1', '9.7'],
  ['-9e7', '97'],
])('of the typed %s, %s is left', (typed, left) => expect(trimmed(3, 2)(typed)).toBe(left))

test.each([
  // front, side, height, structure, inward: total, rate, result
  ['3', '4', '50', '1', '2', '5.00', '0.1', '1'],
  ['120', '50', '45', '1', '2', '130.00', '2.9', '1'],
  ['120', '90', '100', '1', '2', '150.00', '1.5', '1'],
  ['151', '0', '100', '1', '2', '151.00', '1.5', '1'],
  ['155', '0', '100', '1', '2', '155.00', '1.6', '2'],
  ['160', '0', '99.9', '1', '2', '160.00', '1.6', '1'],
  ['151', '0', '50', '3', '2', '151.00', '3.0', '1'],
  ['152.5', '0', '50', '1', '2', '152.50', '3.1', '2'],
  ['152.495', '0', '50', '1', '2', '152.50', '3.1', '2'],
  ['0', '0', '50', '1', '1', '0.00', '0.0', '2'],
  ['0', '0', '50', '1', '', '0.00', '0.0', undefined],
  ['3', '', '50', '1', '1', '', '', undefined],
  ['3', '4', '', '1', '2', '5.00', '', undefined],
  ['3', '4', '0', '1', '2', '5.00', '', undefined],
  ['500', '0', '50', '2', '2', '500.00', '10.0', '1'],
  ['0', '0', '50', '2', '1', '0.00', '0.0', '2'],
  ['', '', '', '2', '2', '', '', '1'],
  ['3', '4', '50', '2', '', '5.00', '0.1', undefined],
])(
  'offsets %j and %j at %j m, structure %s, inward %j',
  (forntOffset, lateralOffset, pylonHeight, towerType, isPour, total, rate, code) => {
    const slant = { forntOffset, lateralOffset, pylonHeight, towerType, isPour }
    expect(sumOffset(slant)).toBe(total)
    expect(offsetRate(slant)).toBe(rate)
    expect(judgeSlant(slant)?.code).toBe(code)
  },
)

test.each([
  // leg A, coefficient, design: converted, gaugeflag
  ['7.1', '1.4', '10', '9.940', '0'],
  ['8', '1.25', '10', '10.000', '0'],
  ['10.001', '1', '10', '10.001', '1'],
  ['2.35', '1.25', '10', '2.938', '0'],
  ['1.005', '1.1', '1.105', '1.106', '1'],
  ['1.15', '1.35', '1.552', '1.553', '1'],
  ['0', '1.4', '10', '0.000', '1'],
  ['5', '0', '10', '0.000', '1'],
  ['5', '-0.02', '10', '-0.100', '1'],
  ['', '1.4', '10', '', undefined],
  ['5', '1.4', '', '7.000', undefined],
])('%j Ω times %s against %j', (gaugeda, jjxs, design, ohms, gaugeflag) => {
  const earthing = { gaugeda, gaugedb: '1', gaugedc: '1', gaugedd: '1', jjxs, design }
  expect(converted(earthing, 'a')).toBe(ohms)
  expect(judgeEarthing(earthing)?.code).toBe(gaugeflag)
})

test.each([
  ['0.05', -1, '0.00'],
  ['0.00', -1, '0.00'],
  ['0.03', -1, '-0.02'],
  ['-0.02', -1, '-0.02'],
  ['0.0', 1, '0.05'],
  ['1.4', 1, '1.45'],
] as const)('the coefficient %s stepped by %s is %s', (jjxs, direction, next) => {
  const { step } = earthingParts({ key: 'towerType', label: '' })[0].fields.at(-1)!
  expect(stepped(jjxs, step!, direction)).toBe(next)
})

test.each([
  ['50', ['49.25', '48.5', '50.75'], '1'],
  ['50', ['50.75', '51.5', '49.25'], '1'],
  ['50', ['49.24', '50', '50'], '2'],
  ['50', ['50', '50', '50.76'], '2'],
  ['50', ['50', '48.49', '50'], '2'],
  ['50', ['50', '51.51', '50'], '2'],
  ['50', ['50', '49'], '2'],
  ['50', ['49'], '2'],
  ['50.2', ['49.447', '50.953'], '1'],
  ['50.2', ['49.446', '50.953'], '2'],
  ['50', ['40', '', '50'], undefined],
  ['50', ['', '40', '50'], '2'],
  ['', ['50'], '2'],
  ['0', ['50'], '2'],
  ['50', [], undefined],
])('stretches designed for %j m and measured %j give %s', (sDistance, reals, code) => {
  expect(judgeSubSpans({ subSpans: reals.map(() => ({ sDistance })), ...asReals(reals) })?.code).toBe(code)
})
