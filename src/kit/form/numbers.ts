import type { Step } from './fields'

interface Digits {
  /** The most digits before the point, and after it. */
  whole?: number
  decimals?: number
  minus?: boolean
}
/** A field's `clean` that leaves a number of whatever was typed: `clean: cleanNumber({ decimals: 4 })`. */
export const cleanNumber =
  ({ whole, decimals, minus }: Digits = {}) =>
  (text: string) => {
    const sign = minus && text.startsWith('-') ? '-' : ''
    const [before, ...after] = text
      .replace(/[^\d.]/g, '')
      .replace(/^\./, '')
      .replace(/\.{2,}/g, '')
      .split('.')
    const fraction = after.length && decimals !== 0 ? `.${after.join('').slice(0, decimals)}` : ''
    return sign + before.slice(0, whole) + fraction
  }

/** The number one step up (1) or down (-1), within its bounds. */
export function stepped(
  text: string,
  { by, min = -Infinity, max = Infinity, downFrom = -Infinity }: Step,
  direction: 1 | -1,
) {
  if (direction < 0 && Number(text) <= downFrom) return text
  const decimals = String(by).split('.')[1]?.length ?? 0
  const next = Math.min(max, Math.max(min, (Number(text) || 0) + direction * by))
  return next.toFixed(decimals)
}
