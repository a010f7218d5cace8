import { figure } from './charts'

/**
 * The cells of a progress strip. A cell is done when the value lies beyond it: with 3, two are done and the others
 * open. Without a value no work has begun.
 */
export function stripCells(value: unknown, length: number) {
  const count = figure(value) ?? 0
  const rest = count > 0 ? 'open' : 'none'
  return Array.from({ length }, (_, at) => (at + 1 < count ? 'done' : rest))
}
