import { computed } from 'vue'
import { alert, once, showToastTop } from '@/core/feedback'
import { alertRefusal, store } from '@/core/refusals'
import { back, beforeLeaving } from '@/core/screens'
import { unlessLost } from '@/kit/load/unlessLost'
import { isUser, repeatable } from '@/kit/draft/lookUps'
import { recordDraft } from '@/kit/draft/recordDraft'
import { rowsOf, textOf } from '@/kit/form/fields'
import { renew } from '@/kit/form/renew'
import { renewsFormAsShown } from '@/kit/form/seenFirst'
import { loadOnce } from '@/kit/load/loadOnce'
import { saveJjbPlanLog } from './assumed'
import { logSteps } from './logSteps'
import { checkAdd, dutyDay, jjbAppForm, type Log, logPages, type LogRow } from './requests'
import { keepCopies, sectionsOf, withTicks } from './sections'

export interface LogFormParams {
  /** The log to be edited, or the duty date of a new one. */
  item?: LogRow
  dutyDateStr?: string
}

/** Members that the form itself sets in a new row. If no other member has a value, the row is empty. */
const preset = ['workType', 'status', 'workCompletion', 'schedulingType', 'schedulingDateStStr', 'schedulingDateEdStr']
const isFilled = (row: object) =>
  Object.entries(row).some(([key, value]) => !preset.includes(key) && textOf(value).trim())

/** The form of a shift hand-over log. */
export function jjbPlanLogAddCtrl({ item, dutyDateStr = item ? dutyDay(item) : '' }: LogFormParams) {
  const name = `jjbPlanLog_${item?.id ?? dutyDateStr}`
  let loaded: Log = {}
  const draft = recordDraft({ fresh: () => withTicks(structuredClone(loaded)) })
  async function load() {
    const { t } = await jjbAppForm(dutyDateStr, item?.id ?? '')
    // the server leaves out empty lists, also one that a colleague has emptied meanwhile
    const emptyLists = Object.fromEntries(fields().map(({ key }) => [key, []]))
    return t && { ...emptyLists, ...withTicks(t) }
  }
  const state = loadOnce(async () => {
    const log = await load()
    if (!log) return false
    loaded = log
    draft.open(name)
  })
  const sections = sectionsOf(() => draft.form)
  const fields = () => sections.map(({ field }) => field)
  keepCopies(() => draft.form)

  /** The lists as they are sent: without rows that were added and left empty. */
  const filledLists = () =>
    Object.fromEntries(sections.map(({ field }) => [field.key, rowsOf(field, draft.form).filter(isFilled)]))

  /** What stands here can no longer be saved, only passed on. Nothing would lead to its draft again. */
  let isTooLate = false
  beforeLeaving(() => !isTooLate || draft.discard().then(() => true))
  /**
   * For a new log: whether no colleague has begun that of the day since the form was opened. The server's refusal alone
   * does not say so: it may mean the user's own log, whose answer got lost, or after midnight that of the next day.
   */
  async function isStillFree() {
    const answer = await unlessLost(checkAdd())
    const page = answer && !answer.isAllowed && (await unlessLost(logPages(1)))
    const logs = page && 'rows' in page ? page.rows : []
    const theirs = logs.find(log => dutyDay(log) === dutyDateStr && log.createName && !isUser(log.createName))
    isTooLate = !!theirs
    if (!theirs) return true
    return void alert('提示', `${theirs.createName}已填写该日的交接班日志，您填写的内容无法保存，离开后将清除。`)
  }
  /**
   * The stored log as colleagues have left it. Where they have submitted it, it is not taken back by the way; and nobody
   * changes what the next shift has signed.
   */
  async function loadOpen(status: '0' | '1') {
    const log = await load()
    if (!log) return void alert('提示', '未取得该日志，请稍后再试!')
    const isSubmitted = String(log.status) === '1'
    // one that was withdrawn may still have its signatures
    isTooLate = isSubmitted && !!log.signList?.length
    // where an answer got lost, it may have been signed with what stands here
    if (isTooLate) return void alert('提示', '该日志已由接班人签名，不能再改，请核对。此页的内容离开后将清除。')
    if (status === '0' && isSubmitted) return void alert('提示', '该日志已提交，请先撤回再修改。')
    return log
  }
  const saveLog = draft.saving({
    prepare: async () => !!item?.id || isStillFree(),
    async send(status: '0' | '1') {
      const renewal = () => renew(draft.form, { load: () => loadOpen(status), fields })
      const titled = sections.map(({ title: label, field }) => ({ ...field, label }))
      // what is handed over to the next shift stands in the user's name: he has read it
      const renewed = () => (status === '1' ? renewsFormAsShown(draft.form, titled, renewal) : renewal())
      if (item?.id && !(await renewed())) return false
      const json = { ...draft.form, ...(item?.id && { id: item.id }), ...filledLists(), status }
      return store(saveJjbPlanLog(json), alertRefusal)
    },
    // there is one log a day: sent twice, it is only written over
    lookUp: repeatable,
  })

  return {
    state,
    draft,
    sections,
    steps: computed(() => {
      const notSubmitted = '0'
      return logSteps({ createName: draft.form.createName, status: notSubmitted }, { mine: true })
    }),
    /** "0" keeps it for later, "1" submits it to the next shift. */
    save: once(async (status: '0' | '1') => {
      if (!(await saveLog(status))) return
      showToastTop(status === '1' ? '提交成功!' : '保存成功!')
      back()
    }),
  }
}
