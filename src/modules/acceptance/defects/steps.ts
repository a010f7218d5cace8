import { ref } from 'vue'
import { alert, busy, notice, once, toast } from '@/core/feedback'
import { asList } from '@/core/locals'
import { back, returnTo } from '@/core/screens'
import { levels, type YsDefect } from '@/domain/acceptance/defect'
import { classification, defectGaps, noTower } from '@/domain/acceptance/defectForm'
import { lastMeasurement, measureAgain } from '@/domain/measure/definitions'
import { towerText, withoutPlace } from '@/domain/towers/records'
import { repeatable } from '@/kit/saving'
import { type Check, enter, type Field, gaps, membersOf, passes, renewsAsShown, showsTheSame } from '@/kit/form'
import { decisions, defectOrHazard, recheckResults, yesOrNo } from './assumed'
import { defectEditor, formOf } from './editor'
import { findingsOf } from './measurements'
import { endOvertaken } from './overtaken'
import { defectParams, nextDel, recheckStep, reviewStep, stepSaving, updateDangerous } from './requests'
import { type Begun, storedDefect } from './storedDefect'

// What is done to a defect that the server has: its change, its review and its re-check.

export function lineYsDangerXiugaiCtrl({ item }: { item: YsDefect }) {
  const { defect, draft, state, renewed, hasMoved } = storedDefect(item, {
    name: 'lineYsDangerXiugai',
    fresh: formOf,
    fields: () => editor.allFields(),
    // the watermark of a photo names the tower, which has to be chosen before
    mayAdd: (): boolean => passes([noTower(draft.form)], 'notice'),
  })
  const editor = defectEditor(
    () => draft.form,
    () => defect.value,
  )
  const toOwnDefects = () => returnTo('lineYsDangerRe', { onclickType: '2' })
  const save = draft.saving({
    wait: '提交中...',
    async send() {
      if (!(await renewed())) return false
      if (hasMoved()) {
        // it must not go out with a colleague's task. An earlier try may have arrived before he took the step
        if (draft.isStored()) return true
        void alert('提示', '该记录已进入下一步，您的修改没有保存。')
        return false
      }
      return (await editor.ensureGroup()) && updateDangerous(defect.value, draft.form)
    },
    lookUp: repeatable,
    settled: () => void notice('修改成功！'),
    leave: toOwnDefects,
  })
  const next = save.by(async () => {
    const needsPhoto = String(defect.value.acceptFlag) !== '3'
    const noPhoto: Check = [needsPhoto && !draft.photos.photos.length, '请拍摄照片！']
    if (passes([...defectGaps(draft.form), noPhoto], 'notice')) await save()
  })
  const remove = once(async () => {
    // this page does not name the step: also a second tap is held against the one that he has read in the list
    if (!(await nextDel({ ...defect.value, ...item }))) return
    await draft.discard()
    toOwnDefects()
  })
  return { defect, draft, state, editor, next, nextDel: remove }
}

interface Decision {
  flag: string
  comment: string
}
const decisionParams = ({ flag, comment }: Decision) => ({ 'act.flag': flag, 'act.comment': comment })
// the draft keeps `passed`, the number of steps that the defect had behind it, together with the decision: the decision
// must not count for a later step
const flagField = (label: string, items: typeof decisions): Field<Begun<Decision>> => ({
  key: 'flag',
  label,
  type: 'radio',
  items,
  required: true,
  missing: '请选择审核结果！',
  together: ['passed'],
})
/** What he decides, in his words: by that he is told what has arrived of it. */
const meaning = (items: typeof decisions, { flag }: Decision) => items.find(({ value }) => value === flag)?.label
const commentField = (label: string): Field<Begun<Decision>> => ({
  key: 'comment',
  label,
  type: 'area',
  together: ['passed'],
})

/** What a reviewer judges by, in the words that tell him what has changed. */
const reviewed = [
  { key: 'description', label: '缺陷信息' },
  { key: 'findings', label: '测量记录' },
  { key: 'files', label: '照片和语音' },
]
export function lineYsShenheCtrl({ item }: { item: YsDefect }) {
  const fresh = (defect: YsDefect) => ({
    ...formOf(defect),
    read: JSON.stringify(membersOf(formOf(defect), classification)),
    isSending: String(defect.isSending ?? ''),
    isPotential: String(defect.isPotential ?? ''),
    flag: '',
    comment: '',
  })
  const { defect, draft, state, renewed } = storedDefect(item, {
    name: 'lineYsShenhe',
    step: reviewStep,
    fresh,
    fields: () => [...fields, ...editor.allFields()],
    mayAdd: (): boolean => passes(defectGaps(draft.form), 'notice'),
  })
  const editor = defectEditor(
    () => draft.form,
    () => defect.value,
  )
  /**
   * A tap on submit settles the type if both the type and the effect on energising are chosen, even if something else
   * is still missing. From then on the type cannot be changed on this screen.
   */
  const typeLocked = ref(false)
  const fields: Field<any>[] = [
    { key: 'isSending', label: '是否影响送电', type: 'radio', items: yesOrNo, required: true },
    {
      key: 'isPotential',
      label: '缺陷类型',
      type: 'radio',
      items: defectOrHazard,
      required: true,
      readonly: () => typeLocked.value,
    },
    flagField('审核结果', decisions),
    commentField('审核意见'),
  ]
  function review() {
    const { form } = draft
    return {
      ...defectParams(item.id, form),
      ...decisionParams(form),
      isSending: form.isSending,
      isPotential: form.isPotential,
      'task.name': defect.value.task?.name,
    }
  }
  /** The photos and voice notes by which he judges. */
  const filesNow = () => {
    const { fxsbList, whAudioRecorderList } = defect.value
    return [...asList(fxsbList), ...asList(whAudioRecorderList)].map(({ id }) => id)
  }
  async function prepare() {
    const seenFiles = filesNow()
    /** What the reviewer has read: until he decides, the reporter can correct it. */
    const shown = () => ({
      description: membersOf(defect.value, [
        'recordTower',
        'recordFinishRemarks',
        'dangerArea',
        'defectType',
        ...levels,
      ]),
      findings: findingsOf(defect.value),
      // his own come on top of them
      files: seenFiles.filter(id => filesNow().includes(id)),
    })
    return (await renewsAsShown(shown, renewed, reviewed)) && editor.ensureGroup()
  }
  const save = draft.saving({
    ...stepSaving({
      step: reviewStep,
      defect: () => defect.value,
      passed: () => draft.form.passed,
      prepare,
      params: review,
    }),
    decision: () => meaning(decisions, draft.form),
    settled: () => toast('审核成功!', 'bottom'),
    leave: back,
  })
  const tjshSave = save.by(async () => {
    const { isSending, isPotential } = draft.form
    if (isSending && isPotential) typeLocked.value = true
    await draft.ready()
    if (passes([...gaps(fields, draft.form), ...defectGaps(draft.form)], 'notice')) await save()
  })
  return { defect, draft, state, editor, fields, tjshSave }
}

/** `type` is "001" when the re-check was opened from the defects of a task's tower. */
export function lineYsFujianCtrl({ item, type }: { item: YsDefect; type?: '001' }) {
  const { defect, draft, state, readAgain, goOnAgain } = storedDefect(item, {
    name: 'lineYsFujian',
    step: recheckStep,
    // the row of a tower's defect may have the task of another step, or of another user
    opensFromAnyList: type === '001',
    fields: () => fields,
    fresh: (): Decision => ({ flag: '', comment: '' }),
    recheck: true,
    mark(): string[] {
      // the description begins with the tower, which has a line of its own in the watermark
      const tower = towerText(defect.value)
      return [tower, withoutPlace(defect.value.recordFinishRemarks, tower)]
    },
  })
  const comment = commentField('复检意见')
  const fields = [flagField('复检结果', recheckResults), comment]
  // the files of the re-check were sent under this id
  const recheck = () => ({ tableid: draft.id, ...decisionParams(draft.form) })
  const measured = [{ key: 'findings', label: '测量记录' }]
  const passed = () => draft.form.passed
  const taking = stepSaving({ step: recheckStep, defect: () => defect.value, passed, params: recheck })
  const tjshSave = draft.saving({
    ...taking,
    isComplete: () => passes(gaps(fields, draft.form), 'notice'),
    lookUp: {
      ...taking.lookUp,
      keepsPhotos: async (_tell, by) => (await busy('提交中...', goOnAgain)) || endOvertaken(by, draft, defect.value),
    },
    decision: () => meaning(recheckResults, draft.form),
    // a colleague may have measured again since: "已消缺" must not go over a new failure that nobody has read
    prepare: async () =>
      !lastMeasurement(defect.value) ||
      showsTheSame(() => ({ findings: findingsOf(defect.value) }), readAgain, measured),
    settled: () => toast('操作成功!', 'bottom'),
    leave: back,
  })
  return {
    defect,
    draft,
    state,
    fields,
    tjshSave,
    /** Speech input: adds what the user says to the comment. */
    async fanyi() {
      const spoken = await draft.voices.speak('')
      enter(comment, draft.form, draft.form.comment + spoken)
    },
    waitsForUser: () => !!defect.value.task?.id,
    mayMeasure: () => !!lastMeasurement(defect.value),
    fjNext: () => measureAgain(defect.value, type),
  }
}
