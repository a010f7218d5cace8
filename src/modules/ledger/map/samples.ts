/*
 * Opens each of the three map panels with a sample item whose type matches the id member beside
 * it.
 */
import type { Samples } from '../../../../test/samples'
import type { screens } from './screens'

export const samples: Samples<typeof screens> = {
  lineTzTj: { params: { item: { type: 'line', lineIds: 'l-qd' } } },
  towerTzTj: { params: { item: { type: 'tower', towerIds: 'l-qd-007' } } },
  deptTzTj: { params: { item: { type: 'office', officeIds: 'o-1' } } },
}
