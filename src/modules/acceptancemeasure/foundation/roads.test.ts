import { measuringRoad } from '../../../../test/measuring'
import { walkRoads } from '../../../../test/roads'
import { editBasicInspectCtrl } from './basicInspect'

walkRoads([
  measuringRoad({
    name: 'the foundation of a chosen tower is checked',
    open: () => editBasicInspectCtrl({ type: '0' }),
    record: 'POST /basicInspect/save',
    place: {
      lineId: { lineId: 'l-ds', lineName: '110kV东山线' },
      towerId: { towerId: 'l-ds-003', towerNo: '003' },
    },
    found: ['basicEngineering'],
    given: { columnSectionaRel: '802.50', anchorHeightbRel: '165.1' },
  }),
])
