import { measuringRoad } from '../../../../test/measuring'
import { walkRoads } from '../../../../test/roads'
import { addTubeLineCtrl } from './tubeLine'

walkRoads([
  measuringRoad({
    name: 'a clamp on a chosen span is measured',
    open: () => addTubeLineCtrl({ status: '1', type: '0' }),
    record: 'POST /olvuTubeLine/save',
    place: {
      lineId: { lineId: 'l-ds', lineName: '110kV东山线' },
      towerId: { towerId: 'span-l-ds-001', towerNo: '001 - 002' },
    },
    found: ['towerId', 'checkType'],
    given: { installPhase: { installPhase: '0' }, weldingSize: '34', oppositeCrimping: '34.6' },
    changes: { weldingSize: '34.2' },
    next: { installPhase: { installPhase: '1' } },
  }),
])
