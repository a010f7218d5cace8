/**
 * The checklist camera uses a loose form of JSON: member names without quotes, texts in single quotes or, for codes,
 * without any. This reads and writes it without `eval`.
 */
type Value = string | number | boolean | null | Value[] | { [name: string]: Value }

export function writeRelaxed(value: unknown): string {
  if (Array.isArray(value)) return `[${value.map(writeRelaxed).join(',')}]`
  if (typeof value === 'string') return `'${value.replace(/[\\']/g, '\\$&').replace(/\r?\n/g, '\\n')}'`
  if (value === null || typeof value !== 'object') return String(value)
  const members = Object.entries(value).filter(([, member]) => member !== undefined)
  return `{${members.map(([name, member]) => `${name}:${writeRelaxed(member)}`).join(',')}}`
}

export function readRelaxed(text: string): Value {
  let at = 0
  const space = () => {
    while (/\s/.test(text[at] ?? '')) at++
  }
  const take = (mark: string) => {
    space()
    if (text[at] !== mark) return false
    at++
    return true
  }
  const fail = (): never => {
    throw new SyntaxError(`unreadable answer at ${at}: ${text.slice(at, at + 20)}`)
  }

  function quoted(quote: string) {
    let content = ''
    for (at++; at < text.length; at++) {
      if (text[at] === quote) {
        at++
        return content
      }
      if (text[at] === '\\') {
        at++
        content += escaped(text[at])
      } else content += text[at]
    }
    return fail()
  }
  function escaped(letter: string) {
    if (letter !== 'u') return { n: '\n', r: '\r', t: '\t' }[letter] ?? letter
    at += 4
    return String.fromCharCode(Number.parseInt(text.slice(at - 3, at + 1), 16))
  }
  function bare(end: RegExp) {
    const start = at
    while (at < text.length && !end.test(text[at])) at++
    return text.slice(start, at).trim()
  }
  function value(): Value {
    space()
    if (take('[')) {
      const list: Value[] = []
      while (!take(']')) {
        // a "}" is no value: read as an empty one, it would not be used up, and this loop would never end
        if (at >= text.length || text[at] === '}') return fail()
        if (!take(',')) list.push(value())
      }
      return list
    }
    if (take('{')) {
      const members: { [name: string]: Value } = Object.create(null)
      while (!take('}')) {
        if (at >= text.length) return fail()
        if (take(',')) continue
        const name = /['"]/.test(text[at]) ? quoted(text[at]) : bare(/:/)
        if (!take(':')) return fail()
        members[name] = value()
      }
      return members
    }
    if (/['"]/.test(text[at] ?? '')) return quoted(text[at])
    const word = bare(/[,}\]]/)
    if (word === 'true' || word === 'false') return word === 'true'
    if (word === 'null' || word === 'undefined') return null
    // codes such as 0012 are texts: only what reads back the same is a number
    return word !== '' && String(Number(word)) === word ? Number(word) : word
  }
  const result = value()
  space()
  return at < text.length ? fail() : result
}
