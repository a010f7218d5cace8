/*
 * Runs `calculateWX` on typed strings and compares all three results as text, so rounding, signs
 * and trailing zeros count.
 */
import { expect, test } from 'vitest'
import { calculateWX } from './temperatures'

// Spot, sound spot and air come first, then the expected texts. In the third row 20 equals 20.0 as
// a number, so the share is 0 and nothing is divided by zero.
test.each([
  ['60', '30', '20', '30.0', '0.75', '75.00%'],
  ['25', '30', '20', '-5.0', '-1', '-100.00%'],
  ['20', '18', '20.0', '2.0', '0', '0%'],
  ['50', '10', '20', '40.0', '1.3333', '133.33%'],
  ['-15', '-10', '-5', '-5.0', '0.5', '50.00%'],
  // halves go away from zero, on either side of it
  ['30.15', '30', '', '0.2', '', ''],
  ['30', '30.15', '', '-0.2', '', ''],
  ['52', '51', '20', '1.0', '0.0313', '3.13%'],
  ['52', '53', '20', '-1.0', '-0.0313', '-3.13%'],
  ['30', '30.04', '', '0.0', '', ''],
  ['+60.', '30', '20', '30.0', '0.75', '75.00%'],
  ['60', '', '20', '', '', ''],
  ['-', '30', '20', '', '', ''],
])(
  '%s against %s, in air of %s',
  (detectTemp, normalTemperature, environmentTemp, tempDiff, relativeTempDiff, percent) => {
    expect(calculateWX({ detectTemp, normalTemperature, environmentTemp })).toEqual({
      tempDiff,
      relativeTempDiff,
      percent,
    })
  },
)
