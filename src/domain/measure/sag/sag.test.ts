/*
 * Pins the sag reckoning to worked figures: the design sag for a temperature, the deviation and
 * rating that follow from it, the measured sag from two sets of sighted angles, and the cleaning
 * of typed numbers. Results are compared as strings with eight decimals, so a change in rounding
 * or trailing zeros fails here too. Several tables spread a row's few fields over a shared valid
 * record, so changing that record shifts the expected figures of many rows.
 */
import { describe, expect, test } from 'vitest'
import { checknum, clearNoNum } from './cleaners'
import { acrossSpan as crossSpan, type CrossSpan } from '../kinds/crossSpan'
import { calculateDDesignSag, compared, type Sag, wireType } from './rating'
import { atSpanEnd as spanEnd, calculateDA, calculateDB, type SpanEnd } from '../kinds/spanEnd'

const span = { towerId: 'a', observationTower: 'b' }
/**
 * The drop to 3.45 at 20 °C is out of line with its neighbours, so a lookup that takes the wrong
 * mark shows at once.
 */
const designSags = ['2', '2.1', '2.3', '2.6', '7', '7.4', '8.0', '8.5', '3.45', '9', '9.3', '9.5', '10']
/**
 * The same sag stands at all thirteen marks and 0 °C falls on a mark, so the design sag is exactly
 * the one given, or empty for '0'.
 */
const designed = (sag: string): Sag => ({ ...span, temperature: '0', designSags: Array(13).fill(sag) })
/**
 * Spreads '5 0 0' over the keys name + D, F and M: degrees, minutes and seconds.
 */
const angle = (name: string, parts: string) =>
  Object.fromEntries(parts.split(' ').map((part, at) => [name + 'DFM'[at], part]))

describe('the design sag', () => {
  // 12 °C lies 2 degrees above the 10 °C mark: 8.0 + (8.5 − 8.0) / 5 × 2 = 8.2. Both ends of the
  // table count as inside, and a hundredth of a degree beyond them gives an empty sag.
  test.each([
    ['12', '8.20000000'],
    ['-20', '2.00000000'],
    ['-12.5', '2.20000000'],
    ['0', '7.00000000'],
    ['20', '3.45000000'],
    ['35', '9.50000000'],
    ['39.9', '9.99000000'],
    ['40', '10.00000000'],
    ...['-20.01', '40.01', '', '-', '5-3'].map(temperature => [temperature, '']),
  ])('at %s °C is "%s"', (temperature, sag) => {
    expect(calculateDDesignSag({ ...span, designSags, temperature })).toBe(sag)
  })

  // 17 °C needs the marks at 15 and 20, items 7 and 8, so emptying or zeroing either leaves no
  // sag. A stored design sag wins only while its temperature is numerically equal: '17.0' matches,
  // while 16 falls back to 8.5 + (3.45 − 8.5) / 5 × 2 = 6.48.
  test.each<[Sag, string]>([
    [{ designSags: designSags.with(7, '3.20') }, '3.30000000'],
    [{ designSags: designSags.with(8, '') }, ''],
    [{ designSags: designSags.with(7, '0') }, ''],
    [{ designSags: undefined }, ''],
    [{ observationTower: '' }, ''],
    [{ judgedWith: { temperature: '17.0', designSag: '4.5' } }, '4.50000000'],
    [{ judgedWith: { temperature: '16', designSag: '4.5' } }, '6.48000000'],
  ])('at 17 °C with %j is "%s"', (other, sag) => {
    expect(calculateDDesignSag({ ...span, designSags, temperature: '17', ...other })).toBe(sag)
  })

  test('is that of the wire which the phase names', () => {
    expect(['14', 15, '1', '4'].map(wireType)).toEqual(['1', '2', '3', '3'])
  })
})

// The limits belong to the worse rating: exactly 2 per cent is no longer 优秀, and exactly 2.5 is
// already 不合格. The rating reads the rate as written, after rounding.
test.each([
  ['12.25', '12.5', '-0.25000000', '2.00000000', '1合格'],
  ['10.25', '10', '0.25000000', '2.50000000', '0不合格'],
  ['9.75', '10', '-0.25000000', '2.50000000', '0不合格'],
  ['10.249', '10', '0.24900000', '2.49000000', '1合格'],
  ['10.15', '10', '0.15000000', '1.50000000', '2优秀'],
  ['9.801', '10', '-0.19900000', '1.99000000', '2优秀'],
  ['3.36', '3.30', '0.06000000', '1.81818182', '2优秀'],
  // 1.999999996 before it is rounded
  ['254.99999999', '250', '4.99999999', '2.00000000', '1合格'],
  ['12.25', '0', '', '', undefined],
  ['', '10', '', '', undefined],
])('%s m against %s m is off by "%s", "%s" per cent: %s', (measured, design, deviation, deviationRate, rating) => {
  const found = compared(designed(design), measured)
  expect(found).toMatchObject({ deviation, deviationRate })
  expect(found.result && found.result.code + found.result.text).toBe(rating)
})

const atSpanEnd: SpanEnd = {
  towerHigh: '30',
  meterHigh: '1.5',
  insulatorLength: '4.5',
  observationSpan: '400',
  ...angle('verticalAngle', '5 0 0'),
  ...angle('sag', '3 0 0'),
}
// The base record has a = 30 − 1.5 − 4.5 = 24 and b = 400 × (tan 5° − tan 3°) ≈ 14.03, so the sag
// is (√24 + √14.03)² / 4 ≈ 18.68. A zero a or b still gives a sag, a negative one does not. In '-0
// 30 0' the sign must survive the zero degrees: the angle is half a degree below the horizontal.
test.each<[SpanEnd, string, string, string]>([
  [{}, '24.00000000', '14.03235370', '18.68382394'],
  [
    { towerHigh: '22', observationSpan: '9', verticalAngleD: '45', sagD: '0' },
    '16.00000000',
    '9.00000000',
    '12.25000000',
  ],
  [angle('sag', '2 59 60'), '24.00000000', '14.03235370', '18.68382394'],
  [{ insulatorLength: '28.5' }, '0.00000000', '14.03235370', '3.50808843'],
  [{ insulatorLength: '28.51' }, '', '14.03235370', ''],
  [{ sagD: '5' }, '24.00000000', '0.00000000', '6.00000000'],
  [angle('verticalAngle', '2 59 59'), '24.00000000', '', ''],
  [{ sagM: '' }, '24.00000000', '', ''],
  [{ verticalAngleD: '95' }, '24.00000000', '', ''],
  [{ ...angle('verticalAngle', '-0 30 0'), ...angle('sag', '-2 30 0') }, '24.00000000', '13.97363005', '18.64992324'],
  [{ verticalAngleD: '-95', sagD: '-96' }, '24.00000000', '', ''],
  [{ towerHigh: '', observationSpan: '' }, '', '', ''],
])('from the end of the span, with %j: a "%s", b "%s", sag "%s"', (other, a, b, sag) => {
  const record = { ...atSpanEnd, ...other }
  expect(calculateDA(record)).toBe(a)
  expect(calculateDB(record)).toBe(b)
  expect(spanEnd.compare(record).measuredSag).toBe(sag)
})

const across = { ...angle('nearAngle', '6 0 0'), ...angle('farAngle', '4 30 0'), ...angle('contactAngle', '2 0 0') }
// The first figure agrees with falls of 350 × (tan 6° − tan 2°) ≈ 24.56 and (350 + 400) × (tan
// 4.5° − tan 2°) ≈ 32.84, put through the same square-root formula. With the contact angle equal
// to the far angle the second fall is zero; one second more and there is no sag.
test.each<[CrossSpan, string]>([
  [{}, '28.55018326'],
  [{ nearTowerSpan: '120', farTowerSpan: '380' }, '14.36711729'],
  [{ nearTowerSpan: '0' }, '4.37809373'],
  [angle('contactAngle', '4 30 0'), '2.31022124'],
  [angle('contactAngle', '4 30 1'), ''],
  [{ nearTowerSpan: '' }, ''],
  [{ farAngleM: '' }, ''],
])('across a span, with %j: "%s"', (other, sag) => {
  expect(crossSpan.compare({ nearTowerSpan: '350', farTowerSpan: '400', ...across, ...other }).measuredSag).toBe(sag)
})

test('what is typed is cleaned', () => {
  const cleaned = (texts: object, clean: (typed: string) => string) =>
    Object.fromEntries(Object.keys(texts).map(typed => [typed, clean(typed)]))
  // Unfinished input such as '12.' has to survive, or the user could not type on to the decimals.
  const lengths = { '05': '5', '0.5': '0.5', '12.': '12.', '1234567890.12345': '123456789.123', '-1a': '1', '.5': '' }
  expect(cleaned(lengths, checknum(3))).toEqual(lengths)
  // Surplus decimals are cut off, not rounded: rounding would end in 79.
  expect(checknum(8)('1.123456789')).toBe('1.12345678')
  const temperatures = {
    '.5': '',
    '5-': '-',
    '007': '7',
    '00.5': '0.5',
    '1.2.3': '1.23',
    '1..2': '1.2',
    '--5.123': '-5.12',
    '05': '5',
    '00': '0',
    '0': '0',
    '5-3': '5-3',
    '12.': '12.',
    '-': '-',
    '2a5': '25',
  }
  expect(cleaned(temperatures, clearNoNum)).toEqual(temperatures)
})
