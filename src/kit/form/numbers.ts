import type { Directive } from 'vue'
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

/** Turns a typed comma or Chinese stop into a point: a number drops what is none of its signs, and 5,2 became 52. */
function commaToPoint(event: Event) {
  const box = event.target as HTMLInputElement
  // what a keyboard is still composing is its own; it says "input" once more at the end
  if ((event as InputEvent).isComposing || !/[,，。]/.test(box.value)) return
  const caret = box.selectionStart
  box.value = box.value.replace(/[,，。]/g, '.')
  box.setSelectionRange(caret, caret)
}

/** The same for all boxes of a row, before the row itself reads them; `v-comma-to-point="false"` leaves them alone. */
export const vCommaToPoint: Directive<HTMLElement, boolean | undefined> = {
  mounted: (row, { value = true }) => value && row.addEventListener('input', commaToPoint, true),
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
