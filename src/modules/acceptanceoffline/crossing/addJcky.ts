import { ref } from 'vue'
import { context } from '@/core/context'
import type { Statement } from '@/core/database'
import { confirm } from '@/core/feedback'
import { returnTo } from '@/core/screens'
import { clearanceRule, localDictItems } from '@/domain/baseData/baseData'
import { circuitFields, circuitMembers } from '@/domain/detection/circuitFields'
import { crossings, rangeReadings, sightReadings, stamps } from '@/domain/local/measurements'
import {
  angleChecks,
  calculateDcDistance,
  crossedFields,
  type Crossing,
  type CrossingSource,
  gradeField,
  heightBetween,
  rangefinderFields,
  ruleCheck,
  theodoliteParts,
} from '@/domain/measure/crossing'
import { type Part, remarks } from '@/domain/measure/measurement'
import type { MeasureScreen } from '@/domain/measure/measureScreen'
import { lineField, refuse, towerField } from '@/domain/measure/places'
import type { Check } from '@/kit/form/checks'
import type { Field } from '@/kit/form/fields'
import { localForm } from '../frame/localForm'
import { phone, type PhoneTower, towerOf } from '../frame/source'

interface LocalCrossing extends Crossing {
  /** Of the chosen tower: "1" when it carries a second circuit, and the ids of that circuit's towers. */
  ttshFlag?: string
  ttshIds?: string
}

const source: CrossingSource = {
  dict: phone.dict,
  /** The value of a level contains that of its type, anywhere but at the end: "1-1" and "31-2" are levels of "1". */
  async levels(kywType) {
    const all = await localDictItems('JCGL_KYW_LEVEL')
    const levels = all.filter(({ value }) => value.slice(0, -1).toLowerCase().includes(kywType.toLowerCase()))
    return levels.length ? levels : undefined
  },
  // where the phone has no rule for such a crossing, the verdict is "未配置规程数据"
  rule: async key => (await clearanceRule(key)) ?? {},
}

/** What a tower has brought into the record, and another line or grade empties. */
const broughtByTower = ['ttshFlag', 'ttshIds', ...circuitMembers] as const
const linesOfGrade = async ({ voltageGrade }: Crossing) =>
  voltageGrade ? phone.lines(voltageGrade) : refuse('请先选择电压等级！')
/** Grade, line and `tower`. Whichever is missing, the user is asked for the tower. */
function placeFields(tower: Field<LocalCrossing>): Field<LocalCrossing>[] {
  const missing = '请选择杆塔！'
  const emptiedByGrade = ['lineId', 'lineName', 'towerId', 'towerNo', ...broughtByTower] as const
  return [
    { ...gradeField<LocalCrossing>(phone, emptiedByGrade), missing },
    { ...lineField<LocalCrossing>(linesOfGrade, broughtByTower), missing },
    { ...tower, offers: async record => (record.lineId ? tower.offers!(record) : refuse('请先选择线路！')) },
  ]
}

/** Notes line and tower number of the second circuit, where the chosen tower carries one. */
async function findSecondCircuit(record: LocalCrossing) {
  const { towerId, ttshFlag, ttshIds = '' } = record
  for (const key of circuitMembers) record[key] = ''
  if (ttshFlag !== '1') return
  Object.assign(record, { isSameTower: '1', isSameTowerName: '是' })
  const second = await towerOf(ttshIds.split(',')[0])
  const isStillChosen = record.towerId === towerId
  if (!second || !isStillChosen) return
  const { id: supperTowerId, tower_no: supperTowerNo, line_id: supperLineId, line_name: supperLineName } = second
  Object.assign(record, { supperTowerId, supperTowerNo, supperLineId, supperLineName })
}
const towerWithCircuits: Field<LocalCrossing> = {
  ...towerField<LocalCrossing, PhoneTower>(phone, ({ ttshFlag = '', ttshIds = '' }) => ({ ttshFlag, ttshIds })),
  changed: findSecondCircuit,
}

/** These columns stand in the row of the crossing, and once more in the row of a rangefinder's readings. */
const columnsOf = (record: LocalCrossing) => ({
  line_id: record.lineId,
  tower_id: record.towerId,
  kyw_type: record.kywType,
  kyw_level: record.kywLevel,
  kyw_name: record.kywName,
  kyw_gth: record.kywGth ?? '',
  kyw_method: record.kywMethod,
  jcky_status: record.jckyStatus,
  is_same_tower: record.ttshFlag ?? '',
  supper_tower_linename: record.supperLineName ?? '',
  supper_tower_lineid: record.supperLineId ?? '',
  supper_tower_no: record.supperTowerNo ?? '',
  supper_tower_id: record.supperTowerId ?? '',
  remarks: record.remarks ?? '',
})

/** What the form has for one instrument. */
interface Instrument {
  label: string
  cl_type: '1' | '2'
  place: Field<LocalCrossing>[]
  readings: Part<LocalCrossing>[]
  checks?(record: Crossing): Check[]
  clearance(record: Crossing): string
  /** Stores the readings in a row of their own. `shared` has the columns that the rows of both instruments have. */
  storeReadings(record: LocalCrossing, shared: object, verdictCode?: string): Statement
}
const theodolite: Instrument = {
  label: '经纬仪',
  cl_type: '1',
  place: placeFields(towerField(phone)),
  readings: theodoliteParts(),
  checks: angleChecks,
  clearance: calculateDcDistance,
  storeReadings: (record, shared) =>
    sightReadings.insert({
      ...shared,
      hor_distancesm: record.horDistancesm,
      angle1_d: record.angle1D,
      angle1_f: record.angle1F,
      angle1_m: record.angle1M,
      angle2_d: record.angle2D,
      angle2_f: record.angle2F,
      angle2_m: record.angle2M,
      jc_distance: calculateDcDistance(record),
      // the upload sends this column too, which no field fills
      status: '',
      remarks: record.remarks ?? '',
    }),
}
const rangefinder: Instrument = {
  label: '测距仪',
  cl_type: '2',
  place: [...placeFields(towerWithCircuits), ...circuitFields],
  readings: [{ title: '测量数据', fields: rangefinderFields() }],
  clearance: heightBetween,
  storeReadings: (record, shared, verdictCode) =>
    rangeReadings.insert({
      ...shared,
      ...columnsOf(record),
      voltage_grade: record.voltageGrade,
      distancesm: record.distancesm ?? '',
      angle: record.angle ?? '',
      ddjl: record.ddjl,
      bkywgd: record.bkywgd ?? '',
      jkjj: heightBetween(record),
      surveywd: record.surveywd ?? '',
      ifhg: verdictCode,
    }),
}

function formOf(instrument: Instrument) {
  const { cl_type, clearance } = instrument
  const rule = ruleCheck(source, clearance)
  const parts = [
    { title: '测量位置', fields: instrument.place },
    { title: '跨越物', fields: Object.values(crossedFields(source)) },
    ...instrument.readings,
    { title: '其他', fields: [remarks] },
  ]
  const form = localForm<LocalCrossing>({
    title: '新增交叉跨越测量',
    draft: `offline_addJcky_${cl_type}`,
    parts: () => parts,
    prepare: rule.prepare,
    checks: record => [...(instrument.checks?.(record) ?? []), ...rule.checks(record)],
    judge: rule.judge,
    confirm: () => confirm('温馨提示', '确定提交吗?'),
    rows(record, verdict, time) {
      const result = verdict?.code
      // the upload sends `sfsk` too, which no field fills
      const crossing = { ...stamps(time), ...columnsOf(record), sfsk: '', cl_type, result }
      const shared = { ...stamps(time), jckyid: crossing.id, surveyuser: context.user.id }
      return [crossings.insert(crossing), instrument.storeReadings(record, shared, result)]
    },
    toList: () => returnTo('offline_jckyList'),
  })
  // the rule is looked up while the form is filled, so that the verdict shows before the save
  rule.follow(() => form.record)
  return form
}

/** Each instrument has a form of its own behind its tab. The form with an unfinished draft is shown first. */
export function offline_addJckyCtrl(): MeasureScreen<LocalCrossing> {
  const instruments = [theodolite, rangefinder]
  const forms = instruments.map(formOf)
  const unfinished = forms.findIndex(form => form.draft?.resumed)
  const at = ref(Math.max(0, unfinished))
  const form = () => forms[at.value]
  return {
    title: form().title,
    tabs: { labels: instruments.map(({ label }) => label), at },
    get draft() {
      return form().draft
    },
    get record() {
      return form().record
    },
    parts: () => form().parts(),
    verdict: () => form().verdict!(),
    submit: () => form().submit!(),
  }
}
