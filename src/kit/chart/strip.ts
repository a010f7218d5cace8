import { figure } from './charts'

/** The cells of a progress strip: cell k is done while k is less than the value. Without a value there is no work. */
export function stripCells(value: unknown, length: number) {
  const count = figure(value) ?? 0
  return Array.from({ length }, (_, at) => (at + 1 < count ? 'done' : count > 0 ? 'open' : 'none'))
}
