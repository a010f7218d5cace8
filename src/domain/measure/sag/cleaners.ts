import { trimmed } from '../measurement'

/** A number without a sign and without a needless zero before it. */
export const checknum = (decimals: number) => (text: string) =>
  trimmed(9, decimals)(text.replace(/^0(?=[^.])/, '')).replace(/^\..*/, '')

/** A temperature: it may have a minus, and two decimals. */
export function clearNoNum(typed: string) {
  if (typed.startsWith('.')) return ''
  // a minus behind a single character takes its place
  if (/^.-$/.test(typed)) return '-'
  const [whole, ...decimals] = typed
    .replace(/^0+(?=0\.|[1-9])/, '')
    .replace(/[^\d.-]/g, '')
    .split('.')
  const text = decimals.length ? `${whole}.${decimals.join('')}` : whole
  return text.replace(/^(-?)-*(\d+\.\d\d).*$/, '$1$2').replace(/^0(?=[^.]$)/, '')
}
