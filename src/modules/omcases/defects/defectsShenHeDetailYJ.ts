import { reactive } from 'vue'
import { busy, notice, openPopup } from '@/core/feedback'
import { asList } from '@/core/locals'
import { type DangerRecord, kindName, stepInForm } from '@/domain/danger/dangerRecord'
import type { RecordKind } from '@/domain/review/reviewKind'
import { shownRecord } from '@/domain/review/shownRecord'
import { deletedBySheet } from '@/kit/voice/voiceNotes'
import { decisionFields } from './assumed'
import { materialsOf, noMaterials, recordAt, waysOn } from './omRecord'

// The older workflow of the O&M edition, which takes hazards and defects alike.

interface OlderStep {
  /** The dictionaries whose items answer its questions; a repair has none. */
  groups?: readonly string[]
  /** The questions begin with the record's own values. */
  preselect?: boolean
  /** Asks for the materials of the repair. */
  materials?: boolean
}
const hazardReview = { groups: ['RECORD_TYPE_SH', 'danger_type_levle', 'report_danger', 'DANGER_CHECK_CYCLE'] }
const defectReview = {
  groups: ['RECORD_TYPE_SH', 'DANGER_CHECK_TYPE', 'DANGER_TYPE_DESCRIBE_GRADE', 'report_record'],
  preselect: true,
}
const repairReview = { groups: ['RECORD_TYPE_XQ'], preselect: true }
const steps: Record<string, OlderStep | undefined> = {
  // hazards: the safety officer, the director, the safety supervision section
  aqysh: hazardReview,
  zrsh: hazardReview,
  ajksh: { groups: ['RECORD_TYPE_SH', 'DANGER_TYPE_DESCRIBE_GRADE', 'DANGER_CHECK_CYCLE'] },
  aqyxqsh: repairReview,
  ajkxqsh: repairReview,
  // defects: the technician, the production technology section
  jsysh: { ...defectReview, materials: true },
  sjksh: defectReview,
  jsyxqsh: repairReview,
  sjkxqsh: repairReview,
  sbzrcl: {},
  jsycl: {},
}
/** The step of a record; these servers may add more after a comma. */
const workflowKey = (record: DangerRecord) => stepInForm(record)?.split(',')[0]
/** A step that is not in the table has no question that could be answered, and so cannot be sent. */
const stepOf = (key = '') => steps[key] ?? { groups: [] }

type Listed = Pick<DangerRecord, 'id' | 'dangerRecordType'>
const olderKind = (dangerRecordType?: string | number): RecordKind => ({
  ...recordAt('/defects/getDangerDetail', { dangerRecordType }),
  history: record => asList(record.flowList),
  step: workflowKey,
  actor: ({ task }, key) => ({
    role: task?.description || task?.candidate,
    deed: stepOf(key).groups ? '审核' : '消缺',
  }),
  members: {
    RECORD_TYPE_XQ: 'throughXQ',
    report_danger: 'report',
    report_record: 'report',
    danger_type_levle: 'dangerRange',
  },
  tracking: {
    lacks: ['请填写跟踪描述！', '请进行跟踪拍照！'],
    fields: () => ({ leaveRemark: '', opconten: '', typeName: '' }),
  },
})

export interface OlderReviewParams {
  item: Listed | string
  /** "1" from messages and maps, which know only the record's id. */
  messageFlag?: '1'
}

/** A record in its workflow: who holds its present step decides it, everybody else sees how it stands. */
export function defectsShenHeDetailYJCtrl({ item }: OlderReviewParams) {
  const type = typeof item === 'object' ? item.dangerRecordType : undefined
  const materials = reactive(noMaterials())
  const shown = shownRecord(
    olderKind(type),
    { item },
    { chosen: { materials }, reset: loadDetailDate, goOn: record => ways.trail.done(record) },
  )
  const { state, texts, groups, files } = shown
  /** A message names only the record's id: whether it is a hazard or a defect, the server says. */
  const title = () => `${kindName(state.record.dangerRecordType ?? type)}审核`
  const ways = waysOn(shown, { title, save: '/defects/updateDangerRecord', backlog: true })

  function loadDetailDate(record: DangerRecord): void {
    // for "下一条", which leads on from this record
    ways.trail.at(record.id)
    Object.assign(materials, materialsOf(record))
  }
  deletedBySheet(files.repairVoices)

  /** Asks the questions of a step on a sheet. False when the user closes the sheet without submitting it. */
  async function askQuestions(title: string, step: OlderStep) {
    const { groups: codes, preselect } = step
    if (!codes) return true
    // loaded each time: one question begins with the record's grade, which a colleague may have changed
    const load = () => groups.load(codes, preselect ? state.record : {})
    await (groups.complete ? load() : busy('加载中', load))
    const props = { title, groups, materials: step.materials ? materials : undefined }
    return !!(await openPopup(() => import('./StepSheet.vue'), props))
  }
  /** The action button: asks the questions of the present step, and sends the decision. */
  const submitSimple = shown.by(async () => {
    if (!texts.opinion) return notice('请填写意见！')
    const step = stepOf(workflowKey(state.record))
    const title = `${kindName(state.record.dangerRecordType)}${step.groups ? '审核' : '处理'}`
    if (!(await askQuestions(title, step))) return
    const answers = groups.getValue()
    await ways.updateStep(title, {
      ...answers,
      ...decisionFields(texts.opinion, answers),
      ...(step.materials && materials),
    })
  })

  return {
    ...shown,
    ...ways,
    get appName() {
      return title()
    },
    submitSimple,
  }
}

/** The same record, only shown. The user can still add tracking records, and photos of the repair from the camera. */
export function defectsDetailYJCtrl({ item }: { item: Listed }) {
  const kind = olderKind(item.dangerRecordType)
  const tracking = { lacks: kind.tracking?.lacks, gallery: false }
  return {
    ...shownRecord({ ...kind, freshOnly: true, needsPosition: true, tracking }, { item, readonly: true }),
    appName: `${kindName(item.dangerRecordType)}详情`,
  }
}
