import { ref, shallowRef } from 'vue'
import { busy, notice, once, toast } from '@/core/feedback'
import { asList } from '@/core/locals'
import { back, returnTo } from '@/core/screens'
import { towerText, type YsDefect } from '@/domain/acceptance/defect'
import { defectGaps, noTower } from '@/domain/acceptance/defectForm'
import { lastMeasurement, measureAgain } from '@/domain/measure/kinds'
import { recordDraft } from '@/kit/draft/recordDraft'
import { type Check, passes } from '@/kit/form/checks'
import { type Field, gaps } from '@/kit/form/fields'
import { loadOnce } from '@/kit/load/loadOnce'
import { addressOf } from '@/kit/record/storedFiles'
import { barWidth } from '@/kit/voice/voiceNotes'
import { decisions, isPotential, isSending, recheckResults } from './assumed'
import { type Attached, ysAttachments } from './attachments'
import { defectEditor, formOf } from './editor'
import { defectDetail, defectParams, nextDel, pendingRow, shenheYsDanger, type Step, updateDangerous } from './requests'

// What is done to a defect that the server has: its change, its review and its re-check.

interface Work<F> extends Omit<Attached, 'recordId' | 'tower'> {
  name: string
  /** The step of the workflow that it is. */
  step?: Step
  /** The row is not from the user's own list of that step: its task may be another step's, or another's. */
  anyRow?: boolean
  fresh: (defect: YsDefect) => F
}
/** The defect as it is now, and a draft that belongs to it and to the task that it waits in. */
function onDefect<F extends object>(item: YsDefect, { name, step, anyRow, fresh, ...attached }: Work<F>) {
  const defect = shallowRef(item)
  const tower = () => (draft.form as Partial<ReturnType<typeof formOf>>).tower ?? defect.value
  const draft = recordDraft({
    name,
    fresh: () => fresh(defect.value),
    ...ysAttachments({ ...attached, recordId: item.id, tower }),
  })
  const state = loadOnce(async () => {
    const found = await defectDetail(step ? 'getYsDanger' : 'dangerYsRecordDetail', item.id)
    // a re-check needs only its row; the others would write back a defect that they have not seen
    if (!found && step !== '2') return false
    const given = anyRow ? undefined : [item, found].find(one => one?.task?.id)
    const waiting = given ?? (step && (await pendingRow(step, item.id)))
    defect.value = { ...item, ...found, task: waiting?.task, taskDefinitionKey: waiting?.taskDefinitionKey }
    draft.open(`${name}_${item.id}_${waiting?.task?.id ?? ''}`)
    if (!step) await showStored(defect.value)
  })
  async function showStored({ fxsbList, whAudioRecorderList }: YsDefect) {
    await draft.ready()
    await draft.photos.showStored(asList(fxsbList).map(file => ({ id: file.id, preview: addressOf(file) })))
    const notes = asList(whAudioRecorderList).map(file => {
      const seconds = Number(file.voiceLength) || 0
      return { id: file.id, preview: addressOf(file), seconds, width: barWidth(seconds, 'hold') }
    })
    await draft.voices.showStored(notes)
  }
  /** First the photos, then the post; true when all is on the server. */
  async function send(post: () => Promise<boolean>) {
    await draft.ready()
    if (!(await draft.photos.arrived()) || !(await busy('提交中...', 10_000, post))) return false
    draft.recordFiled()
    return true
  }
  return { defect, draft, state, send }
}

export function lineYsDangerXiugaiCtrl({ item }: { item: YsDefect }) {
  const { defect, draft, state, send } = onDefect(item, {
    name: 'lineYsDangerXiugai',
    fresh: formOf,
    mayAdd: (): boolean => passes([noTower(draft.form)], 'notice'),
  })
  const editor = defectEditor(() => draft.form)
  const toOwnDefects = () => returnTo('lineYsDangerRe', { onclickType: '2' })
  const next = once(async () => {
    const noPhoto: Check = [!draft.photos.photos.length && String(defect.value.acceptFlag) !== '3', '请拍摄照片！']
    if (!passes([...defectGaps(draft.form), noPhoto], 'notice')) return
    if (!(await send(() => editor.groupKnown().then(() => updateDangerous(defect.value, draft.form))))) return
    void notice('修改成功！')
    toOwnDefects()
  })
  const remove = once(async () => {
    if (!(await nextDel(item.id))) return
    await draft.discard()
    toOwnDefects()
  })
  return { defect, draft, state, editor, next, nextDel: remove }
}

interface Decision {
  flag: string
  comment: string
  /** What a post of it that got no answer has said. */
  unanswered?: string
}
const decided = ({ flag, comment }: Decision) => ({ 'act.flag': flag, 'act.comment': comment })
const result = (label: string, items: typeof decisions) =>
  ({ key: 'flag', label, type: 'radio', items, required: true, missing: '请选择审核结果！' }) as const

export function lineYsShenheCtrl({ item }: { item: YsDefect }) {
  const fresh = (defect: YsDefect) => {
    const answers = { isSending: String(defect.isSending ?? ''), isPotential: String(defect.isPotential ?? '') }
    return { ...formOf(defect), ...answers, flag: '', comment: '' }
  }
  const { defect, draft, state, send } = onDefect(item, {
    name: 'lineYsShenhe',
    step: '1',
    fresh,
    mayAdd: (): boolean => passes(defectGaps(draft.form), 'notice'),
  })
  const editor = defectEditor(() => draft.form)
  const typeLocked = ref(false)
  const fields: Field<ReturnType<typeof fresh>>[] = [
    { key: 'isSending', label: '是否影响送电', type: 'radio', items: isSending, required: true },
    {
      key: 'isPotential',
      label: '缺陷类型',
      type: 'radio',
      items: isPotential,
      required: true,
      readonly: () => typeLocked.value,
    },
    result('审核结果', decisions),
    { key: 'comment', label: '审核意见', type: 'area' },
  ]
  async function addDanger() {
    await editor.groupKnown()
    const { form } = draft
    const answers = { isSending: form.isSending, isPotential: form.isPotential, 'task.name': defect.value.task?.name }
    return shenheYsDanger(
      '1',
      defect.value,
      { ...defectParams(item.id, form), ...decided(form), ...answers },
      form as Decision,
    )
  }
  const tjshSave = once(async () => {
    typeLocked.value ||= !!draft.form.isSending && !!draft.form.isPotential
    if (!passes([...gaps(fields, draft.form), ...defectGaps(draft.form)], 'notice') || !(await send(addDanger))) return
    toast('审核成功!', 'bottom')
    back()
  })
  return { defect, draft, state, editor, fields, tjshSave }
}

export function lineYsFujianCtrl({ item, type }: { item: YsDefect; type?: '001' }) {
  const { defect, draft, state, send } = onDefect(item, {
    name: 'lineYsFujian',
    step: '2',
    anyRow: type === '001',
    fresh: (): Decision => ({ flag: '', comment: '' }),
    recheck: true,
    mark(): string[] {
      const tower = towerText(defect.value)
      return [tower, (defect.value.recordFinishRemarks ?? '').slice(tower.length)]
    },
  })
  const fields: Field<Decision>[] = [
    result('复检结果', recheckResults),
    { key: 'comment', label: '复检意见', type: 'area' },
  ]
  const addDanger = () => shenheYsDanger('2', defect.value, { tableid: draft.id, ...decided(draft.form) }, draft.form)
  const tjshSave = once(async () => {
    if (!passes(gaps(fields, draft.form), 'notice')) return
    if (!(await send(addDanger))) return
    toast('操作成功!', 'bottom')
    back()
  })
  return {
    defect,
    draft,
    state,
    fields,
    tjshSave,
    fanyi: async () => void (draft.form.comment += await draft.voices.speak('')),
    waitsForUser: () => !!defect.value.task?.id,
    mayMeasure: () => !!lastMeasurement(defect.value),
    fjNext: () => measureAgain(defect.value, type),
  }
}
