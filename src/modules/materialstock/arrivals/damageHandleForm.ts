import { computed, reactive } from 'vue'
import { context } from '@/core/context'
import { alert, confirm, loading, once, toast } from '@/core/feedback'
import { http, type Params } from '@/core/http'
import { asList } from '@/core/locals'
import { goto, returnTo, switchTo } from '@/core/screens'
import { judgeSave, materialLoad, materialRows } from '@/domain/material/answers'
import { storeQuery } from '@/domain/material/labels'
import { alike, keepEntered, repeatable } from '@/kit/saving'
import { resembling } from '@/kit/list'
import { type Field, textOf } from '@/kit/form'
import { loadOnce } from '@/kit/load'
import { pickOne } from '@/kit/pick/pickRows'
import { recordField } from './recordField'
import {
  type Damage,
  damageDetail,
  damageSteps,
  type Person,
  pictureOf,
  post,
  scanItem,
  waitingDamages,
} from './requests'

export interface DamageParams {
  /** A push message gives the id itself; a new appraisal has none. */
  item?: { id?: string } | string
  /** The appraisal is only shown. */
  readonly?: boolean
}
type Text = 'shResult' | 'expertOpinion' | 'damageHandle' | 'leaderOpinion'
interface Step {
  /** The record's `pFlag` while it waits for this step. */
  code: string
  /** The damaged item is scanned at this step. */
  scans?: true
  texts: [key: Text, label: string][]
  /** The field for the person who takes the next step. */
  next?: [key: 'officeLeader' | 'leader', label: string]
  signature: 'applicantSignPath' | 'officeLeaderSignPath' | 'leaderSignPath'
}
const steps: Step[] = [
  {
    code: '01',
    scans: true,
    texts: [['shResult', '物资损毁原因']],
    next: ['officeLeader', '部门负责人'],
    signature: 'applicantSignPath',
  },
  {
    code: '02',
    texts: [
      ['expertOpinion', '物资技术性能鉴定意见'],
      ['damageHandle', '物资处理及责任追究处理意见'],
    ],
    next: ['leader', '分公司经理'],
    signature: 'officeLeaderSignPath',
  },
  { code: '03', texts: [['leaderOpinion', '分公司经理意见']], signature: 'leaderSignPath' },
]

/** Lets the user choose one of the store's approvers. */
async function pickLeader(title: string) {
  const groups = await loading(() => materialLoad<{ userList?: Person[] }[]>(storeQuery('/Material/findSjshPeo')))
  const people = new Map(asList(groups).flatMap(group => asList(group.userList).map(person => [person.id, person])))
  return pickOne({ title, rows: [...people.values()], label: ({ name }) => name ?? '' })
}

/** Whether a step has all that it needs. If not, the user is told what it lacks. */
function isFilled({ scans, texts, next }: Step, form: Damage) {
  if (scans && !form.mCId) {
    void alert('请选择物资!', '请扫描物资二维码!')
    return false
  }
  const missing = texts.filter(([key]) => !textOf(form[key]).trim()).map(([, label]) => `请填写${label}!`)
  if (next && !form[next[0]]?.id) missing.push(`请选择${next[1]}!`)
  if (missing.length) void alert(missing[0], missing[0])
  return !missing.length
}
/** What a step sends beside the record's id. */
const paramsOf = ({ scans, texts, next }: Step, form: Damage): Params => ({
  ...(scans && { mCId: form.mCId }),
  ...Object.fromEntries(texts.map(([key]) => [key, form[key]])),
  ...(next && { [`${next[0]}.id`]: form[next[0]]?.id }),
})

/** The appraisal of a damaged item. Saving leaves it at its step; the signature hands it on to the next person. */
export function damageHandleFormCtrl({ item, readonly }: DamageParams) {
  const userId = context.user.id
  const form = reactive<Damage>({})
  const id = (typeof item === 'string' ? item : item?.id) || undefined
  const state = loadOnce(async () => {
    const record = await damageDetail(id)
    if (!record) return false
    Object.assign(form, record)
  })
  const name = `damageHandleForm ${id ?? ''}`
  const kept = keepEntered({ form }, { name, state, isNew: !id, step: () => form.pFlag })
  const current = computed(() => steps.find(step => step.code === form.pFlag))

  function fieldsOf({ texts, next }: Step) {
    const fields = texts.map(([key, label]): Field<Damage> => ({ key, label, type: 'area', required: true }))
    if (!next) return fields
    const [key, label] = next
    const person = recordField<Damage>({ key, label, required: true }, form[key], form[key]?.name, () =>
      pickLeader(label),
    )
    return [...fields, person]
  }

  const save = kept.saving({
    async send(stepParams: Params, _signs: boolean) {
      const params = { id, pFlag: form.pFlag, userId, ...stepParams }
      const answer = await http<{ id: string } | undefined>(post('/Material/saveDamageHandle', params))
      if (judgeSave(answer, { success: '0' }) !== 'saved') return false
      return answer.t?.id || void alert('提示', '保存失败！')
    },
    lookUp: id
      ? repeatable
      : alike({
          sent: (stepParams: Params) => stepParams,
          list: async sent => resembling(await materialRows<Damage>(waitingDamages()), sent, 'mCId', 'shResult'),
          // an item waits only once for its applicant's signature under one cause
          isOwn: ({ pFlag }) => pFlag === steps[0].code,
          shows: ({ materialInfo, shResult }) => [materialInfo?.materialName, shResult].filter(Boolean).join(' '),
        }),
    answer: async ({ id }) => id,
    settled(stored, _params, signs) {
      // `true` is for saves without `answer`, and does not occur here
      if (stored === true) return
      toast('保存成功!', 'bottom')
      if (!signs) return returnTo('damageHandleList')
      // who leaves the pad unsigned goes on with the stored appraisal
      if (!id) switchTo('damageHandleForm', { item: { id: stored } })
      goto('materialSign', { item: `${stored},MATERIAL_DAMAGE_HANDLE`, pFlag: form.pFlag! })
    },
  })
  /** Saves the step. `signs`: the user then signs it. */
  const store = save.by(async (signs: boolean) => {
    if (signs && !(await confirm('提示', '签名前将保存表单信息'))) return
    const step = current.value
    if (!step || isFilled(step, form)) await save(step ? paramsOf(step, form) : {}, signs)
  })

  return {
    state,
    form,
    /** The steps up to the current one; all of them when the last one has been taken. */
    sections: computed(() => {
      const begun = steps.filter(({ code }) => !current.value || code <= current.value.code)
      return begun.map(step => ({
        title: damageSteps[step.code]!,
        fields: fieldsOf(step),
        locked: readonly || step !== current.value,
        signature: pictureOf(form[step.signature]),
      }))
    }),
    scans: computed(() => !readonly && !!current.value?.scans),
    scan: once(async () => {
      const materialInfo = await scanItem()
      if (materialInfo) Object.assign(form, { materialInfo, mCId: materialInfo.mcrId })
    }),
    save: () => store(false),
    getFlow: () => store(true),
  }
}
