import { measuringRoad } from '../../../../test/measuring'
import { walkRoads } from '../../../../test/roads'
import { addTimeSpanCtrl } from './timeSpan'

walkRoads([
  measuringRoad({
    name: 'the sub-spans of a chosen span are measured',
    open: () => addTimeSpanCtrl({}),
    record: 'POST /olvuTimeSpan/save',
    place: {
      lineId: { lineId: 'l-ds', lineName: '110kV东山线' },
      towerId: { towerId: 'span-l-ds-001', towerNo: '001 -- 002' },
    },
    found: ['subSpans'],
    given: { real0: '79.4', real1: '119.1', real2: '119', real3: '81' },
  }),
])
