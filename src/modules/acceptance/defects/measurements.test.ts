import { expect, test } from 'vitest'
import { allKinds } from '@/domain/measure/definitions'
import { hasFailed } from '@/domain/measure/measurement'
import { measured } from '../../../../demo/acceptance/measurements'
import { client } from '../../../../test/client'
import { measurementsOf } from './measurements'

test.each([...new Map(allKinds.map(({ records, guage }) => [records, guage]))])(
  'a defect says which of its measurements have failed: %s',
  (records, guage) => {
    const all = measured(client.world, guage)
    const rows = measurementsOf({ id: 'd', [records]: all.map(({ record }) => record) })
    expect(rows.map(({ verdict }) => hasFailed(verdict))).toEqual(all.map(({ failed }) => failed))
    expect(rows.length).toBeGreaterThan(0)
  },
)
