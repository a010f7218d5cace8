/**
 * A typed number, held exactly as a fraction. Doubles hold 6.67 × 1.5 as a little less than 10.005, and round it down:
 * where a limit is 10, that turns a verdict.
 */
export interface Exact {
  over: bigint
  /** Above zero. */
  under: bigint
}

/** Nothing for an empty text, and for one that is no plain decimal number. */
export function exact(typed: unknown): Exact | undefined {
  const [, sign, whole, decimals = ''] = /^([+-]?)(\d*)(?:\.(\d*))?$/.exec(String(typed ?? '').trim()) ?? []
  if (!whole && !decimals) return
  return { over: BigInt(sign + whole + decimals), under: 10n ** BigInt(decimals.length) }
}

export const times = (a: Exact, b: Exact): Exact => ({ over: a.over * b.over, under: a.under * b.under })
export const minus = (a: Exact, b: Exact): Exact => ({
  over: a.over * b.under - b.over * a.under,
  under: a.under * b.under,
})
/** Nothing when `b` is zero. */
export function divided(a: Exact, b: Exact): Exact | undefined {
  if (!b.over) return
  const sign = b.over < 0n ? -1n : 1n
  return { over: sign * a.over * b.under, under: sign * a.under * b.over }
}
export const exceeds = (a: Exact, b: Exact) => minus(a, b).over > 0n

/** Written with so many decimals, one at least; a half goes away from zero. */
export function fixed({ over, under }: Exact, decimals: number) {
  const scaled = (over < 0n ? -over : over) * 10n ** BigInt(decimals)
  const rounded = (2n * scaled + under) / (2n * under)
  const digits = String(rounded).padStart(decimals + 1, '0')
  return `${over < 0n && rounded ? '-' : ''}${digits.slice(0, -decimals)}.${digits.slice(-decimals)}`
}
