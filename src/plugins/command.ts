import { phone } from './phone'

/**
 * The commands of the maker's own native service. It has one entry, which takes the command and up to five arguments.
 * The other files of this folder have a typed function for each command.
 */
export function command<T = unknown>(type: string | number, ...args: unknown[]): Promise<T> {
  const list = [type, ...args]
  while (list.length < 6) list.push(undefined)
  return phone.exec('TakePhotoPlugin', 'coolMethod', list)
}
/** An answer that carries a record comes as JSON text or as the record itself. */
export function record<T>(answer: unknown): T {
  if (typeof answer !== 'string') return (answer ?? {}) as T
  try {
    return JSON.parse(answer) as T
  } catch {
    return {} as T
  }
}
export const json = JSON.stringify
