import { circuitMembers } from '@/domain/detection/circuitFields'
import { membersOf } from '@/kit/form'
import { theodoliteSave } from '../assumed'
import { calculateDcDistance, theodoliteReadings } from '../crossing/clearance'
import { angleChecks, checknum, crossedFields, gradeField, theodoliteParts } from '../crossing/fields'
import { offlineCrossing } from '../crossing/offline'
import {
  type CrossingForm,
  crossingRules,
  crossingSource,
  linesOfGrade,
  onlineCrossing,
  type StoredCrossing,
  tower,
} from '../crossing/online'
import { defineKind } from '../definition'
import { alwaysEmptying, refuse } from '../places'
import { server } from '../server'

const parts = [{ title: '跨越物', fields: Object.values(crossedFields(crossingSource)) }, ...theodoliteParts(checknum)]
const phoneParts = theodoliteParts()

export const theodolite = defineKind<CrossingForm, StoredCrossing>('theodolite', {
  ...crossingRules,
  measured: () => theodoliteReadings,
  online: onlineCrossing({
    name: 'theodolite',
    place: [
      alwaysEmptying(gradeField<CrossingForm>(server, ['lineId', 'lineName'])),
      linesOfGrade(() => refuse('请先选择电压等级！')),
      { ...tower, empties: circuitMembers },
    ],
    parts: () => parts,
    checks: angleChecks,
    clearance: calculateDcDistance,
    url: theodoliteSave,
    measured: record => ({ ...membersOf(record, theodoliteReadings), jcDistance: calculateDcDistance(record) }),
  }),
  offline: offlineCrossing({
    name: 'theodolite',
    parts: () => phoneParts,
    checks: angleChecks,
    clearance: calculateDcDistance,
  }),
})
