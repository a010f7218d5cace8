import type { Directive } from 'vue'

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
    const [before, ...after] = text.replace(/[^\d.]/g, '').split('.')
    // a point that is tapped twice is one
    const fraction = after.length && decimals !== 0 ? `.${after.join('').slice(0, decimals)}` : ''
    return sign + before.slice(0, whole) + fraction
  }
/** A number as it is written: ".5" as "0.5", "05." as "5". */
export const writtenOut = (text: string) =>
  text
    .replace(/\.$/, '')
    .replace(/^(-?)0+(?=\d)/, '$1')
    .replace(/^-?(?=\.)/, '$&0')

/**
 * What a user means who types into the middle of a number: a digit before the minus belongs behind it, and a point among
 * digits takes the place of the one that was there. Without this the box would cut the number there.
 */
function asMeant(text: string, caret: number): [text: string, caret: number] {
  const [typed, rest] = [text.slice(0, caret), text.slice(caret)]
  if (typed && rest.startsWith('-')) return [`-${typed}${rest.slice(1)}`, caret + 1]
  if (!typed.endsWith('.') || !/\d/.test(rest)) return [text, caret]
  const before = typed.slice(0, -1).replace('.', '')
  return [`${before}.${rest.replace('.', '')}`, before.length + 1]
}

/**
 * Turns a comma or Chinese stop into a point, and full-width digits into plain ones: a box for numbers drops all other
 * signs, and would make 52 of 5,2. Only in a pasted 1,200 the comma stays, and the box drops it: a point would make 1.2
 * of it.
 */
function putRight(event: Event) {
  const box = event.target as HTMLInputElement & { composing?: boolean }
  // Vant sets `composing` on its boxes while the keyboard composes a text, and fires "input" again at the end. An
  // angle's boxes do not have it, and read each sign at once
  if (box.composing) return
  // without a keypad for numbers the box holds a text that was stored, such as "10~15"
  if (!box.hasAttribute('inputmode')) return
  const caret = box.selectionStart ?? 0
  const plain = box.value.replace(/[０-９．－]/g, sign => sign.normalize('NFKC'))
  const withPoint = plain.replace(/[,，。]/g, (sign, at: number, whole: string) => {
    const isTyped = at === caret - 1
    return !isTyped && sign !== '。' && /^\d{3}(?!\d)/.test(whole.slice(at + 1)) ? sign : '.'
  })
  const [text, place] = asMeant(withPoint, caret)
  if (text === box.value) return
  box.value = text
  box.setSelectionRange(place, place)
}

/** The same for all boxes of a row, before the row itself reads them. */
export const vNumberTyped: Directive<HTMLElement> = {
  mounted: row => row.addEventListener('input', putRight, true),
}

/** A number that has buttons for one less and one more. */
export interface Step {
  by: number
  min?: number
  max?: number
  /**
   * The − button works only above this number, but may step past it: with `by: 0.05, downFrom: 0`, 0.03 becomes -0.02;
   * with `min: 0` it would become 0.
   */
  downFrom?: number
  /** The number cannot be typed: the buttons alone change it. */
  only?: boolean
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
