import { decodedTwice } from '@/core/decodedTwice'
import { http, type Params } from '@/core/http'
import { levelsOf } from '@/domain/crossings/levels'
import { askCircuit, circuitOf } from '@/domain/detection/sameTower'
import { type Crossing, type CrossingSource, noRule } from '@/domain/measure/crossing'
import type { Verdict } from '@/domain/measure/measurement'
import { membersOf, textOf } from '@/kit/form/fields'
import { server } from '../frame/source'

/** The server keeps a crossing and its readings as two records, with ids of their own: `id` and `readingsId`. */
export interface CrossingForm extends Crossing {
  readingsId?: string
  deptId?: string
  deptName?: string
  device?: string
  deviceName?: string
}
interface StoredReadings extends Crossing {
  jckyid?: string
  ifhg?: string
  surveyuser?: string
  surveyuserName?: string
  surveydateStr?: string
}
/** A theodolite's readings stand in `jckyRanging`, a rangefinder's in `jckyRecord`. */
export interface StoredCrossing extends CrossingForm {
  jckyid?: string
  office?: { id?: string; name?: string }
  jckyRanging?: StoredReadings
  jckyRecord?: StoredReadings
}

/** A crossing with its readings, under the names of the form. */
export function flat(row: StoredCrossing): CrossingForm {
  const { jckyRanging, jckyRecord, jckyid, office, ...header } = row
  const readings = jckyRecord ?? jckyRanging ?? {}
  const { id, jcDistance, jkjj, surveyuser, surveyuserName, surveydateStr, ...rest } = readings
  return {
    ...rest,
    ...header,
    id: jckyid ?? readings.jckyid ?? header.id,
    readingsId: id,
    ...(office && { deptId: office.id, deptName: office.name }),
    storedClearance: textOf(jckyRecord ? jkjj : jcDistance),
    examiner: surveyuser,
    examinerName: surveyuserName,
    inspectionDate: surveydateStr ?? header.inspectionDate,
    remarks: readings.remarks ?? header.remarks,
    dangerId: header.dangerId || readings.dangerId,
  }
}

export const crossingSource: CrossingSource = {
  dict: server.dict,
  levels: levelsOf,
  async rule(params) {
    const url = '/detectionJcky/getJckyProtocolConfig'
    const { t } = await http<{ protocol?: string | number } | undefined>({ method: 'get', url, params })
    if (!t) return undefined
    // 0 also stands for a minimum that nobody has entered
    return { protocol: Number(t.protocol) ? t.protocol : '' }
  },
}

/** Notes the second circuit that the tower carries. A crossing may be measured at the tower of either circuit. */
export async function getTTSH(record: CrossingForm) {
  const { towerId } = record
  const answer = await askCircuit(towerId)
  if (answer && record.towerId === towerId) Object.assign(record, circuitOf(answer))
}

/** The crossing, and its readings as `jckyRanging.angle1D`. `measured` is what the instrument has measured. */
export function saveParams(
  part: 'jckyRanging' | 'jckyRecord',
  record: CrossingForm,
  measured: Params,
  verdict?: Verdict,
) {
  const readings = {
    id: record.readingsId ?? '',
    jckyid: record.id ?? '',
    ...decodedTwice({ remarks: record.remarks }),
    ...measured,
    // there is no verdict where the server has no rule for the crossing
    ifhg: (verdict ?? noRule).code,
    surveyuser: record.examiner ?? '',
    surveydateStr: record.inspectionDate,
    dangerId: record.dangerId ?? '',
  }
  return {
    ...membersOf(record, ['voltageGrade', 'lineId', 'towerId', 'deptId']),
    ...membersOf(record, ['isSameTower', 'supperTowerId', 'supperTowerNo', 'supperLineId']),
    ...membersOf(record, ['kywType', 'kywLevel', 'kywMethod', 'jckyStatus']),
    ...decodedTwice(membersOf(record, ['supperLineName', 'kywName', 'kywGth'])),
    officeId: record.deptId ?? '',
    ...Object.fromEntries(Object.entries(readings).map(([key, value]) => [`${part}.${key}`, value])),
    // `measureForm` would add these two: a crossing has them among its readings
    remarks: undefined,
    dangerId: undefined,
  }
}
