import { expect, test } from 'vitest'
import { stores } from '@/domain/measure/kinds'
import { hasFailed } from '@/domain/measure/measurement'
import { measured } from '../../../../demo/acceptance/measurements'
import { client } from '../../../../test/client'
import { measurementsOf } from './measurements'

test.each(Object.values(stores))(
  'a defect says which of its measurements have failed: $records',
  ({ guage, records }) => {
    const all = measured(client.world, guage)
    const rows = measurementsOf({ id: 'd', [records]: all.map(({ record }) => record) })
    expect(rows.map(({ verdict }) => hasFailed(verdict))).toEqual(all.map(({ failed }) => failed))
    expect(rows.length).toBeGreaterThan(0)
  },
)
