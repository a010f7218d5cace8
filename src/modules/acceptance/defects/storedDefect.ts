import { shallowRef } from 'vue'
import { alert, notice } from '@/core/feedback'
import { asList } from '@/core/locals'
import type { YsDefect } from '@/domain/acceptance/defect'
import { addedTo, choices, type DefectForm, setRecordFinishRemarks } from '@/domain/acceptance/defectForm'
import { recordDraft } from '@/kit/saving'
import { enterInto, type Field, noteOf, renew } from '@/kit/form'
import type { Refusal } from '@/kit/list'
import { loadOnce, orNothing, unlessLost } from '@/kit/load'
import { addressOf } from '@/kit/record/storedFiles'
import { barWidth } from '@/kit/voice/voiceNotes'
import { type Attached, ysAttachments } from './attachments'
import type { formOf } from './editor'
import { defectDetail, pendingRow, recheckStep, type Step } from './requests'

interface Work<F> extends Omit<Attached, 'recordId' | 'tower'> {
  name: string
  /** The step of the workflow that the form takes; a change takes none. */
  step?: Step
  /** The form opens from any list: the task of its row may belong to another step, or to another user. */
  opensFromAnyList?: boolean
  fresh: (defect: YsDefect) => F
  fields: () => readonly Field<any>[]
}
const notRead = '获取缺陷失败，请稍后重试'
/** A form that knows for which step it was begun: a decision must not count for a later one. */
export type Begun<F> = F & {
  /** How many steps the defect had passed when the form was begun. */
  passed?: number
}

/**
 * A classification counts as entered whole, as its choices mean nothing below another part kind. Where the kind is still
 * the same, the user's choice of one thing must not take back what a colleague has chosen of another: `form` takes that
 * over. `before` is what the user has read, `now` what the server has, `sent` what he has sent himself.
 */
function takeOverChoices(...forms: [form: object, before: object, now: object, sent?: object]) {
  const [form, before, now, sent] = forms as DefectForm[]
  const isSame = (one: DefectForm, members: readonly (keyof DefectForm)[]) =>
    members.every(member => one[member] === before[member])
  const isSameKind = [form, now].every(one => isSame(one, ['sbbj', 'sdsb']))
  if (!isSameKind || !noteOf(form, 'sdsb')) return
  const isOwn = (members: readonly (keyof DefectForm)[]) => members.every(member => now[member] === sent?.[member])
  const chosen = choices.filter(members => isSame(form, members) && !isSame(now, members) && !isOwn(members)).flat()
  if (!chosen.length) return
  const isStandard = form.recordFinishRemarks === form.built + addedTo(form)
  enterInto(form, { ...Object.fromEntries(chosen.map(member => [member, now[member]])), read: now.read })
  if (isStandard) setRecordFinishRemarks(form)
}
/** What the user had read when he chose: his draft may be older than `begun`, which the form would begin with now. */
function readBefore(form: object, begun: object): object {
  const { read } = form as Partial<DefectForm>
  return read ? JSON.parse(read) : begun
}

/** What every form on a stored defect needs: the defect as it is now, and a draft that belongs to it. */
export function storedDefect<F extends object>(item: YsDefect, work: Work<F>) {
  const { name, step, opensFromAnyList, fresh, fields, ...attached } = work
  const defect = shallowRef(item)
  /** The photos go up with its line and number. The form of a re-check has no tower: the defect itself names both. */
  const tower = () => (draft.form as Partial<ReturnType<typeof formOf>>).tower ?? defect.value
  const begin = (): Begun<F> => ({ ...fresh(defect.value), passed: defect.value.ysFlowList?.length })
  const draft = recordDraft({
    fresh: begin,
    fields,
    decides: !!step,
    ...ysAttachments({ ...attached, recordId: item.id, tower }),
  })
  const ask = () => defectDetail(step ? 'getYsDanger' : 'dangerYsRecordDetail', item)
  /** The defect as it was when its form was opened. */
  let opened = item

  /** The row that has the user's task; without one, the defect waits for somebody else. */
  async function rowWithTask(stored?: YsDefect): Promise<Partial<YsDefect> | Refusal> {
    if (!opensFromAnyList) {
      // a step opens from its own list, whose row has the user's task. A change may open from a row that is out of date
      const rows = step ? [item, stored] : [stored, item]
      const row = rows.find(candidate => candidate?.task?.id)
      if (row) return row
    }
    if (!step) return {}
    const pending = await pendingRow(step, item.id)
    return 'refused' in pending ? pending : (pending.rows[0] ?? {})
  }
  const state = loadOnce(async () => {
    const stored = await ask()
    // a change and a review send the whole defect, and so have to read it first; a re-check does not
    const mustRead = step !== recheckStep
    if (!stored && mustRead) return false
    const row = await rowWithTask(stored)
    if ('refused' in row) return false
    const { task, taskDefinitionKey } = row
    defect.value = { ...(stored ?? item), task, taskDefinitionKey }
    opened = defect.value
    draft.open(`${name}_${item.id}`)
    await draft.ready()
    if (!step && draft.isStored()) await draft.discard()
    // what has gone out stands still
    if (!draft.isInDoubt()) takeOverChoices(draft.form, readBefore(draft.form, begin()), begin())
    if (step) await checkStep()
    else await showFiles(defect.value)
  })
  /**
   * If the draft was begun for an earlier step, the user is asked to check it. Where the defect does not wait for him any
   * more there is nothing to check: when he submits, he is told who was quicker.
   */
  async function checkStep() {
    const { passed } = begin()
    if (draft.isInDoubt() || passed === undefined || draft.form.passed === passed) return
    const pending = await orNothing(pendingRow(step!, item.id))
    if (pending?.rows?.length === 0) return
    enterInto<Begun<object>>(draft.form, { passed })
    void alert('提示', '该缺陷已进入新的环节，请核对上次填写的内容。')
  }
  /**
   * A colleague was quicker, and the defect waits for the same step again, as one that he has found not eliminated: the
   * form goes on with that. False where it waits for nobody, or for somebody else.
   */
  async function goOnAgain() {
    const pending = step && (await orNothing(pendingRow(step, item.id)))
    const row = pending?.rows?.[0]
    if (!row || !row.task?.id || row.task.id === defect.value.task?.id) return false
    const latest = await orNothing(ask())
    // he has not read what his colleague has found: the next tap asks for it once more
    if (!latest) {
      void notice(notRead)
      return true
    }
    const { task, taskDefinitionKey } = row
    defect.value = { ...latest, task, taskDefinitionKey }
    opened = defect.value
    await checkStep()
    return true
  }
  async function showFiles({ fxsbList, whAudioRecorderList }: YsDefect) {
    await draft.photos.showStored(asList(fxsbList).map(file => ({ id: file.id, preview: addressOf(file) })))
    const notes = asList(whAudioRecorderList).map(file => {
      const seconds = Number(file.voiceLength) || 0
      return { id: file.id, preview: addressOf(file), seconds, width: barWidth(seconds, 'hold') }
    })
    await draft.voices.showStored(notes)
  }

  /**
   * Each choice builds the description anew. Who writes his own after that has read the one that the defect was opened
   * with all the same: it is no colleague's.
   */
  function noteDescriptionRead() {
    const { recordFinishRemarks: text } = opened
    const seen = noteOf(draft.form, 'recordFinishRemarks')?.seen
    // a draft may be older than what its form has opened with
    if (text && seen && !draft.resumed && !seen.includes(text)) seen.unshift(text)
  }
  /** The defect as colleagues have left it since: what is sent replaces all of it. */
  async function loadLatest() {
    noteDescriptionRead()
    const latest = await ask()
    return latest ? takeOver(latest) : void notice(notRead)
  }
  function takeOver(latest: YsDefect) {
    // of a defect that its reporter has deleted the server has only the files
    if (defect.value.ysFlowList && !latest.ysFlowList) return void alert('提示', '该缺陷已被删除，您的填写没有提交。')
    // a step is taken with the task that its form was opened with
    const { task, taskDefinitionKey } = step ? defect.value : latest
    const before = readBefore(draft.form, begin())
    defect.value = { ...latest, task, taskDefinitionKey }
    const now = begin()
    takeOverChoices(draft.form, before, now, sent)
    return now
  }
  /** The form as it went out last: that may be on the server, though its answer got lost. */
  let sent: object | undefined
  /** Takes over what colleagues have changed. A decision must not go out if the defect has passed a further step. */
  async function renewed() {
    const isRenewed = await renew<Begun<F>>(draft.form as Begun<F>, {
      load: loadLatest,
      fields,
      step: step && 'passed',
    })
    if (isRenewed) sent = { ...draft.form }
    return isRenewed
  }
  /** Reads the defect again into the page, for `showsTheSame`: a re-check goes out also where the server cannot show it. */
  async function readAgain() {
    const latest = await unlessLost(ask())
    return !latest || !!takeOver(latest) || 'told'
  }
  /** Whether a colleague has taken the step that the defect waited for when its form was opened. */
  function hasMoved() {
    const { task, ysFlowList } = defect.value
    const isAtAnother = !!opened.task?.name && opened.task.name !== task?.name
    return isAtAnother && opened.ysFlowList?.length !== ysFlowList?.length
  }
  return { defect, draft, state, renewed, readAgain, goOnAgain, hasMoved }
}
