import { measuringRoad } from '../../../../test/measuring'
import { walkRoads } from '../../../../test/roads'
import { addTowerSlantCtrl } from './towerSlant'

walkRoads([
  measuringRoad({
    name: 'the slant of a chosen tower is measured',
    open: () => addTowerSlantCtrl({}),
    record: 'POST /olvuTowerSlant/save',
    place: {
      lineId: { lineId: 'l-ds', lineName: '110kV东山线' },
      towerId: { towerId: 'l-ds-009', towerNo: '009' },
    },
    found: ['pylonHeight'],
    given: {
      lrDirection: { lrDirection: '1', lrDirectionStr: '左' },
      forntOffset: '60',
      sizeDirection: { sizeDirection: '2' },
      lateralOffset: '25',
      isPour: { isPour: '2' },
    },
    changes: { forntOffset: '65' },
    next: { forntOffset: '70' },
  }),
])
