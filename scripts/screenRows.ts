import { posix } from 'node:path'

/**
 * `{ name, file }` of each row in a table of screens: the file that it loads. A row that makes a state of each kind has no
 * `name`, but `each`, which their names match. `fileAt` completes a path, where there is such a file.
 */
export function screenRows(table: string, text: string, fileAt: (path: string) => string | undefined) {
  const loaded = (part: string) => /import\('([.@][^']+)'\)/.exec(part)?.[1]
  // a page that screens share tells less than the controller that each of them gives it
  const short = [...text.matchAll(/^const (\w+) = (?!statesOf)(.*(?:\n .*)*?import.*)$/gm)].map(([, word, load]) => ({
    used: new RegExp(`\\b${word}\\b`),
    from: loaded(load),
  }))
  const rows = text.slice(text.indexOf('export const screens')).split('\ntype Table')[0]
  return rows.split(/\n(?= {2}\S)/).flatMap((row): { name?: string; each?: RegExp; file: string }[] => {
    const [, name, before, after, rest] = /^ {2}(?:(\w+): |\.{3}\w+\('(\w+)', '(\w+)')([^]+)/.exec(row) ?? []
    if (!rest) return []
    const from = loaded(rest) ?? short.find(({ used }) => used.test(rest))?.from
    const path = from?.startsWith('@/') ? from.replace('@', 'src') : from && posix.join(posix.dirname(table), from)
    const file = (path && fileAt(path)) || table
    return [name ? { name, file } : { each: new RegExp(`^${before}\\w+${after}$`), file }]
  })
}
