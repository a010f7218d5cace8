/**
 * A date written by a pattern, in local time: y year, M month, d day, h hour (0 to 23), m minute, s second, q quarter,
 * S milliseconds. Only the first run of each letter counts; a run of two or more is padded to two digits.
 */
export function format(date: Date, pattern: string) {
  const parts = {
    M: date.getMonth() + 1,
    d: date.getDate(),
    h: date.getHours(),
    m: date.getMinutes(),
    s: date.getSeconds(),
    q: Math.floor(date.getMonth() / 3) + 1,
  }
  let text = pattern.replace(/y+/, run => String(date.getFullYear()).slice(4 - run.length))
  for (const [letter, number] of Object.entries(parts)) {
    text = text.replace(new RegExp(`${letter}+`), run => String(number).padStart(Math.min(run.length, 2), '0'))
  }
  return text.replace('S', String(date.getMilliseconds()))
}
