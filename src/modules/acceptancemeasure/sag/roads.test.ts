import { measuringRoad } from '../../../../test/measuring'
import { walkRoads } from '../../../../test/roads'
import { addSolitaryLineCtrl } from './facheLine'

walkRoads([
  measuringRoad({
    name: 'the sag of an isolated span is measured',
    open: () => addSolitaryLineCtrl({}),
    record: 'POST /facheLineApp/save',
    place: {
      voltageGrade: { voltageGrade: '110', voltageGradeStr: '110kV' },
      lineId: { lineId: 'l-ds', lineName: '110kV东山线' },
      phase: { phase: '1', phaseStr: 'A相' },
      towerId: { towerId: 'l-ds-002', observationTower: 'l-ds-003', towerNo: '002 - 003' },
    },
    found: ['towerId', 'designSags'],
    given: { temperature: '10', measuredSag: '12' },
    changes: { measuredSag: '12.5' },
    next: { phase: { phase: '2', phaseStr: 'B相' } },
  }),
])
