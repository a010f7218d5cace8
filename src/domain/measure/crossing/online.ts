import { context } from '@/core/context'
import { decodedTwice } from '@/core/decodedTwice'
import { http, type Params } from '@/core/http'
import { levelsOf } from '@/domain/crossings/levels'
import { askCircuit, circuitOf } from '@/domain/detection/sameTower'
import { circuitMembers } from '@/domain/detection/circuitFields'
import { type Field, membersOf, textOf } from '@/kit/form'
import { orNothing } from '@/kit/load'
import type { Definition, Online } from '../definition'
import { measurementKinds } from '../measurementKinds'
import { alwaysEmptying, lineField, towerField } from '../places'
import { gradeOfTask, server } from '../server'
import { type Crossing, type CrossingSource, noRule, ruleCheck, storedVerdict } from './clearance'
import { mustChoose } from './fields'

export type InstrumentName = 'theodolite' | 'rangefinder'

/** The server keeps a crossing and its readings as two records, with ids of their own: `id` and `readingsId`. */
export interface CrossingForm extends Crossing {
  readingsId?: string
  deptId?: string
  deptName?: string
  device?: string
  deviceName?: string
  instrument?: string

  // ---- without signal
  /** Of the chosen tower: "1" when it carries a second circuit, and the ids of that circuit's towers. */
  ttshFlag?: string
  ttshIds?: string
  clType?: string
  sfsk?: string
  result?: string
  /** A theodolite's readings stand in `jckyRanging`, a rangefinder's in `jckyRecord`. */
  jckyRanging?: StoredReadings
  jckyRecord?: StoredReadings
}
interface StoredReadings extends Crossing {
  jckyid?: string
  ifhg?: string
  surveyuser?: string
  surveyuserName?: string
  surveydateStr?: string
}
export interface StoredCrossing extends CrossingForm {
  jckyid?: string
  office?: { id?: string; name?: string }
}

/** A crossing with its readings, under the names of the form. */
export function flat(row: StoredCrossing): CrossingForm {
  const { jckyRanging, jckyRecord, jckyid, office, ...header } = row
  const readings = jckyRecord ?? jckyRanging ?? {}
  const { id, jcDistance, jkjj, surveyuser, surveyuserName, surveydateStr, ...rest } = readings
  return {
    ...rest,
    ...header,
    instrument: measurementKinds[jckyRecord ? 'rangefinder' : 'theodolite'].variant,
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

/** What the kinds of both instruments have in common. */
export const crossingRules = {
  store: 'detectionJcky',
  records: 'detectionJckyList',
  read: flat,
  identity: ['id', 'readingsId'],
  storedVerdict: ({ jckyRecord, jckyRanging }) => storedVerdict((jckyRecord ?? jckyRanging)?.ifhg),
  lines: row => [
    [row.kywTypeName, row.kywLevelName, row.kywName].filter(Boolean).join(' '),
    `${row.instrument} 净空 ${row.storedClearance || '—'} m`,
  ],
} satisfies Partial<Definition<CrossingForm, StoredCrossing>>

/** The lines of the chosen voltage; while none is chosen, `tellNoGrade` says so. */
export const linesOfGrade = (tellNoGrade: () => undefined): Field<CrossingForm> =>
  alwaysEmptying({
    ...lineField<CrossingForm>(
      async ({ voltageGrade }) => (voltageGrade ? server.lines(voltageGrade) : tellNoGrade()),
      circuitMembers,
    ),
    ...mustChoose,
  })
export const tower: Field<CrossingForm> = { ...towerField<CrossingForm, { id: string }>(server), ...mustChoose }

type OnlineCrossing = Online<CrossingForm, StoredCrossing>
interface Instrument extends Pick<
  OnlineCrossing,
  'place' | 'parts' | 'closing' | 'completeForTask' | 'prepare' | 'checks' | 'url'
> {
  name: InstrumentName
  clearance(record: CrossingForm): string
  /** What the instrument has measured, as it is sent. */
  measured(record: CrossingForm): Params
}
/** The form of one instrument. */
export const onlineCrossing = ({ name, clearance, measured, ...instrument }: Instrument): OnlineCrossing => ({
  ...instrument,
  titles: {
    list: '交叉跨越',
    add: `新增${measurementKinds[name].label}`,
    stored: '交叉跨越测量记录',
    recheck: '交叉跨越复检',
  },
  form() {
    const rule = ruleCheck(crossingSource, clearance)
    return {
      fresh: { deptId: context.user.deptId, deptName: context.user.deptName },
      judge: rule.judge,
      // also a stored crossing is judged by today's rule, where there is one
      storedVerdict: row => rule.judge(flat(row)) ?? crossingRules.storedVerdict(row),
      async prepare(record) {
        await instrument.prepare?.(record)
        await rule.prepare(record)
      },
      checks: record => [...(instrument.checks?.(record) ?? []), ...rule.checks(record)],
      // the rule is looked up while the form is filled, so that the verdict shows before the save
      follow: rule.follow,
    }
  },
  async completeStored(record, { purpose }) {
    // the clearance is reckoned from the new readings
    if (purpose === 'recheck') delete record.storedClearance
  },
  async completeForTask(record) {
    const grade = await orNothing(gradeOfTask(record))
    Object.assign(record, { voltageGrade: grade?.value, voltageGradeName: grade?.label })
    await instrument.completeForTask?.(record)
  },
  question: (verdict = noRule) => (verdict === noRule ? '未配置规程数据，无法判定是否合格，确定提交吗？' : undefined),
  /** The crossing, and its readings as `jckyRanging.angle1D`. */
  params(record, verdict) {
    const readings = {
      id: record.readingsId ?? '',
      jckyid: record.id ?? '',
      ...decodedTwice({ remarks: record.remarks }),
      ...measured(record),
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
      ...Object.fromEntries(
        Object.entries(readings).map(([key, value]) => [`${measurementKinds[name].part}.${key}`, value]),
      ),
      // the form would add these two: a crossing has them among its readings
      remarks: undefined,
      dangerId: undefined,
    }
  },
})
