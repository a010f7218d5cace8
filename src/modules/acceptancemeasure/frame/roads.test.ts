import { type Road, walkRoads } from '../../../../test/roads'
import { enter } from '@/kit/form/fields'
import { addBoltRateCtrl } from '../bolts/boltRate'
import { addLineResistanceCtrl } from '../earthing/lineResistance'

const tower = { towerId: 'l-ds-009', towerNo: '009', lineId: 'l-ds', lineName: '110kV东山线' }
type Ctrl = ReturnType<typeof addBoltRateCtrl>

/** At a task's tower. */
const measured = (name: string, open: () => unknown, record: string, readings: Record<string, string>): Road<Ctrl> => ({
  name,
  as: 'yangfan',
  from: 'woderenwuForTower',
  state: 'addBoltRate',
  open: open as () => Ctrl,
  fill({ parts, record }) {
    for (const field of parts().flatMap(part => part.fields))
      if (field.key in readings && !record[field.key]) enter(field, record, readings[field.key])
  },
  save: async ({ submit }) => submit!(),
  record,
})
const legs = { gaugeda: '4', gaugedb: '4', gaugedc: '4', gaugedd: '4' }
const roads = [
  measured(
    'the bolts of a new tower are measured',
    () => addBoltRateCtrl({ type: '5', tower }),
    'POST /boltRate/save',
    {
      boltrate: '98',
    },
  ),
  measured(
    'the earthing of a new tower is measured',
    () => addLineResistanceCtrl({ type: '5', tower }),
    'POST /olvuLineResistance/save',
    legs,
  ),
]

walkRoads(roads)
