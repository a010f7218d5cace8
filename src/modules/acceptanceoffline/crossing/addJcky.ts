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
  /** The value of a level is that of its type with one more character. */
  async levels(kywType) {
    const all = await localDictItems('JCGL_KYW_LEVEL')
    const levels = all.filter(({ value }) => value.slice(0, -1).toLowerCase().includes(kywType.toLowerCase()))
    return levels.length ? levels : undefined
  },
  rule: async key => (await clearanceRule(key)) ?? {},
}

const ofTower = ['ttshFlag', 'ttshIds', ...circuitMembers] as const
const missing = '请选择杆塔！'
const lines = async ({ voltageGrade }: Crossing) =>
  voltageGrade ? phone.lines(voltageGrade) : refuse('请先选择电压等级！')
function place(tower: Field<LocalCrossing>): Field<LocalCrossing>[] {
  const grade = gradeField<LocalCrossing>(phone, ['lineId', 'lineName', 'towerId', 'towerNo', ...ofTower])
  return [
    { ...grade, missing },
    { ...lineField<LocalCrossing>(lines, ofTower), missing },
    { ...tower, offers: async record => (record.lineId ? tower.offers!(record) : refuse('请先选择线路！')) },
  ]
}

async function findPartner(record: LocalCrossing) {
  const { towerId, ttshFlag, ttshIds = '' } = record
  for (const key of circuitMembers) record[key] = ''
  if (ttshFlag !== '1') return
  Object.assign(record, { isSameTower: '1', isSameTowerName: '是' })
  const partner = await towerOf(ttshIds.split(',')[0])
  if (!partner || record.towerId !== towerId) return
  const { id: supperTowerId, tower_no: supperTowerNo, line_id: supperLineId, line_name: supperLineName } = partner
  Object.assign(record, { supperTowerId, supperTowerNo, supperLineId, supperLineName })
}
const towerWithPartner: Field<LocalCrossing> = {
  ...towerField<LocalCrossing, PhoneTower>(phone, ({ ttshFlag = '', ttshIds = '' }) => ({ ttshFlag, ttshIds })),
  changed: findPartner,
}

/** The columns that a crossing has, and that a rangefinder's readings repeat. */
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

interface Method {
  label: string
  cl_type: '1' | '2'
  place: Field<LocalCrossing>[]
  readings: Part<LocalCrossing>[]
  checks?(record: Crossing): Check[]
  clearance(record: Crossing): string
  /** `shared` is what the readings of either instrument have. */
  row(record: LocalCrossing, shared: object, result?: string): Statement
}
const theodolite: Method = {
  label: '经纬仪',
  cl_type: '1',
  place: place(towerField(phone)),
  readings: theodoliteParts(),
  checks: angleChecks,
  clearance: calculateDcDistance,
  row: (record, shared) =>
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
      status: '',
      remarks: record.remarks ?? '',
    }),
}
const rangefinder: Method = {
  label: '测距仪',
  cl_type: '2',
  place: [...place(towerWithPartner), ...circuitFields],
  readings: [{ title: '测量数据', fields: rangefinderFields() }],
  clearance: heightBetween,
  row: (record, shared, ifhg) =>
    rangeReadings.insert({
      ...shared,
      ...columnsOf(record),
      voltage_grade: record.voltageGrade,
      distancesm: record.distancesm ?? '',
      angle: record.angle ?? '',
      ddjl: record.ddjl,
      bkywgd: record.bkywgd,
      jkjj: heightBetween(record),
      surveywd: record.surveywd ?? '',
      ifhg,
    }),
}

function formOf(method: Method) {
  const result = ruleCheck(source, method.clearance)
  const parts = [
    { title: '测量位置', fields: method.place },
    { title: '跨越物', fields: Object.values(crossedFields(source)) },
    ...method.readings,
    { title: '其他', fields: [remarks] },
  ]
  const form = localForm<LocalCrossing>({
    title: '新增交叉跨越测量',
    draft: `offline_addJcky_${method.cl_type}`,
    parts: () => parts,
    prepare: result.prepare,
    checks: record => [...(method.checks?.(record) ?? []), ...result.checks(record)],
    judge: result.judge,
    confirm: () => confirm('温馨提示', '确定提交吗?'),
    rows(record, verdict, time) {
      const header = stamps(time)
      const shared = { ...stamps(time), jckyid: header.id, surveyuser: context.user.id }
      return [
        crossings.insert({ ...header, ...columnsOf(record), sfsk: '', cl_type: method.cl_type, result: verdict?.code }),
        method.row(record, shared, verdict?.code),
      ]
    },
    toList: () => returnTo('offline_jckyList'),
  })
  result.follow(() => form.record)
  return form
}

/** Each instrument has a form of its own behind its tab; the one that was left unfinished is shown first. */
export function offline_addJckyCtrl(): MeasureScreen<LocalCrossing> {
  const methods = [theodolite, rangefinder]
  const forms = methods.map(formOf)
  const unfinished = forms.findIndex(form => form.draft?.resumed)
  const at = ref(Math.max(0, unfinished))
  const form = () => forms[at.value]
  return {
    title: form().title,
    tabs: { labels: methods.map(method => method.label), at },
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
