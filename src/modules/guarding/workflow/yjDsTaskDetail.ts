import { computed, shallowRef } from 'vue'
import { dayText, getNowDate } from '@/core/dates'
import { alert, once, toast } from '@/core/feedback'
import { http, ok, type Params, tellFailed } from '@/core/http'
import { alertRefusal, store } from '@/core/refusals'
import { asList } from '@/core/locals'
import { ask, back, goto } from '@/core/screens'
import { recordDraft, stepTaken } from '@/kit/saving'
import { enterInto, type Field, keepsFirst, noteOf, renew, renewsAsShown } from '@/kit/form'
import { loadOnce, unlessLost } from '@/kit/load'
import { me, type Opened, type TaskDetail, timeout, yjDsTaskDetail } from './requests'

/** What the user enters before he sends the task on to its next step. */
interface StepForm {
  dundianEndTimeStr: string
  signDistance: string
  remark: string
  /** The path of the signature, which is on the server as soon as it is drawn. */
  imagePath: string
  /** How many steps the task had passed when the user began, as text. A draft of an earlier step is thrown away. */
  passed?: string
}
const formOf = ({ dundian }: Partial<TaskDetail> = {}): StepForm => ({
  dundianEndTimeStr: dayText(dundian?.dundianEndTime),
  signDistance: String(dundian?.signDistance ?? ''),
  remark: dundian?.qavDundianFlowRemark ?? '',
  imagePath: dundian?.qavDundianFlowImagePath ?? '',
})
const stepsOf = (task?: TaskDetail) => asList(task?.histoicFlowList)
const sayNoEnd = () => toast('终结时间不能为空！', 'middle')

/**
 * One guarding task with its workflow. Whoever holds the current step signs, gives an opinion and sends the task on.
 */
export function yjDsTaskDetailCtrl({ item_yjDsTaskDetail: opened }: Opened) {
  const { id, messageId = '', sendType } = opened
  const readOnly = String(opened.readOnlyFlag) === '1'
  /** A notice to a group ("02") is only read. */
  const canAct = !readOnly && String(sendType) !== '02'
  const detail = shallowRef<TaskDetail>()
  const stepsPassed = () => stepsOf(detail.value).length

  const draft = recordDraft<StepForm>({
    decides: true,
    fresh: () => ({ ...formOf(detail.value), passed: String(stepsPassed()) }),
    fields: () => fields,
  })
  const state = loadOnce(async () => {
    detail.value = await yjDsTaskDetail(id)
    if (!detail.value) return false
    // the task is only read: the form shows its details, and no draft is opened
    if (!canAct) return draft.fillForToday()
    draft.open(`guardingStep_${id}`)
    await draft.ready()
    // what has gone out without an answer may have taken that step
    if (draft.resumed && !draft.isInDoubt() && Number(draft.form.passed) !== stepsPassed()) await draft.drop()
  })
  keepsFirst(draft, 'passed')
  const operable = computed(() => state.ready && canAct)

  /** The day that was picked last, on which the picker opens again. */
  let picked = ''
  const fields: Field<StepForm>[] = [
    {
      key: 'dundianEndTimeStr',
      label: '终结时间',
      required: true,
      date: () => ({ min: '2016-02-01', max: '2038-11-30', value: picked || getNowDate() }),
      changed(record) {
        picked = record.dundianEndTimeStr
        const start = dayText(detail.value?.dundian.dundianTime)
        if (!start || !picked || start.slice(0, 4) === picked.slice(0, 4)) return
        toast('开始时间和结束时间必须保证在同一年！', 'middle')
        record.dundianEndTimeStr = ''
      },
    },
    { key: 'signDistance', label: '签到距离', type: 'number', unit: '米' },
  ]
  const endAndDistance = ({ dundianEndTimeStr, signDistance }: StepForm) => ({ dundianEndTimeStr, signDistance })

  /**
   * Sends the end and the distance that the user has `entered` ahead of the signature. The request always names both: the
   * other one goes out as colleagues have left it by now.
   */
  async function updateDundian(entered: Params) {
    const sayNotSaved = () => toast('数据异常，可能无法更新蹲守信息！', 'middle')
    async function send() {
      const task = await unlessLost(yjDsTaskDetail(id, { quiet: true }))
      const params = { id, ...endAndDistance(task ? formOf(task) : draft.form), ...entered }
      return ok(await http({ method: 'post', url: '/fenraDundian/updateDundian', params, timeout, quiet: true }), '1')
    }
    await send().then(
      isSaved => void (isSaved || sayNotSaved()),
      failure => tellFailed(failure, sayNotSaved),
    )
  }
  const signPost = once(async () => {
    const { taskDefKey, actName = '' } = detail.value!.dundian
    // "dsz": the point is being guarded, and a later end extends that
    if (taskDefKey === 'dsz') {
      if (!draft.form.dundianEndTimeStr) return sayNoEnd()
      // left as they were loaded, they would undo what a colleague has changed since
      const entered = Object.entries(endAndDistance(draft.form)).filter(([member]) => noteOf(draft.form, member))
      if (entered.length) void updateDundian(Object.fromEntries(entered))
    }
    const imagePath = await ask('signa', { item: { titleName: actName }, whose: 'user' })
    if (imagePath) enterInto(draft.form, { imagePath })
  })

  const notSaved = '保存失败，请重新提交！'
  async function loadForm() {
    const task = await yjDsTaskDetail(id)
    return task ? formOf(task) : void alert('提示', notSaved)
  }
  const saveFlowAndActivity = draft.saving({
    wait: '正在提交...',
    // the step sends the end and the distance too, which a colleague may have changed since: nobody signs them unread
    prepare: () =>
      renewsAsShown(
        () => endAndDistance(draft.form),
        () => renew(draft.form, { load: loadForm, fields: () => fields }),
        fields,
      ),
    async send(comment: string) {
      const { remark, imagePath } = draft.form
      const params = {
        ...me(),
        id,
        qavDundianFlowRemark: remark.trim() && remark,
        qavDundianFlowImagePath: imagePath,
        messageId,
        ...endAndDistance(draft.form),
        comment,
      }
      const request = { method: 'post', url: '/fenraDundian/saveFlowAndActivity', params, timeout } as const
      return store({ ...request, success: '0', refused: notSaved }, alertRefusal)
    },
    lookUp: stepTaken({
      asksFirst: true,
      sent: () => ({ passed: stepsPassed(), step: detail.value?.dundian.taskDefKey }),
      from: ({ passed }) => passed,
      async now({ passed, step }) {
        const task = await yjDsTaskDetail(id)
        const steps = stepsOf(task)
        // it takes one step to leave, and another to come back
        const isReturned = task?.dundian.taskDefKey === step && steps.length > passed + 1
        return task && { record: task, at: steps.length, by: steps[passed]?.assigneeName, isReturned }
      },
    }),
    decision: comment => comment,
    settled: () => toast('保存成功！', 'middle'),
    leave: back,
  })
  /** `transition` is the name of the button: where the task goes from here. */
  const submit = saveFlowAndActivity.by(async (transition: string) => {
    if (!draft.form.imagePath) return alert('提示', '请先签名，才能提交！')
    if (!draft.form.dundianEndTimeStr) return sayNoEnd()
    await saveFlowAndActivity(transition)
  })

  return {
    title: readOnly ? '蹲守任务查看' : '蹲守任务办理',
    state,
    detail,
    draft,
    operable,
    fields,
    signPost,
    transitions: computed(() => (operable.value ? asList(detail.value?.linelist) : [])),
    submit,
    records: computed(() => asList(detail.value?.opPage?.list)),
    /** The details bring three records at most. */
    hasMore: computed(() => Number(detail.value?.opPage?.count) > 3),
    opMoreList: () => goto('yjDundianOpList', { item_yjDsTaskDetail: { id } }),
    showOpImg: (opId: string) => goto('yjDundianOpImg', { item_yjDsTaskDetail: { id, opId } }),
  }
}
