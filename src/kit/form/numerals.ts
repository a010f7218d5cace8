const digits = '零一二三四五六七八九'
const units = [
  [100_000_000, '亿'],
  [10_000, '万'],
  [1000, '千'],
  [100, '百'],
  [10, '十'],
] as const

function spell(number: number): string {
  const [size, unit] = units.find(([size]) => number >= size) ?? []
  if (!size) return digits[number]
  const rest = number % size
  const skipped = rest < size / 10 ? '零' : ''
  return spell(Math.floor(number / size)) + unit + (rest ? skipped + spell(rest) : '')
}
/** A whole number as it is read: 十一, 一百零一. */
export const intToChinese = (number: number) => spell(number).replace(/^一十/, '十')
