import Big from 'big.js'

// Typed numbers are reckoned with as `Big`. Doubles hold 6.667 × 1.5 as a little less than 10.0005, and round it down:
// where a limit is 10, that turns a verdict.

/** Nothing for an empty text, and for one that is no plain decimal number. */
export function exact(typed: unknown): Big | undefined {
  const text = String(typed ?? '').trim()
  return /^[+-]?(\d+\.?\d*|\.\d+)$/.test(text) ? Big(text.replace('+', '')) : undefined
}

/** Written with so many decimals. A half goes away from zero, and what is rounded to zero has no sign. */
export const fixed = (value: Big, decimals: number) => value.round(decimals, Big.roundHalfUp).toFixed(decimals)
