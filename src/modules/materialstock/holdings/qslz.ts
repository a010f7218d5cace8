import { shallowRef } from 'vue'
import { context } from '@/core/context'
import { alert, once, toast } from '@/core/feedback'
import { back, returnTo, stillHere } from '@/core/screens'
import { judgeSave } from '@/domain/material/answers'
import { booking } from '@/kit/draft/booking'
import { loadOnce } from '@/kit/load/loadOnce'
import { type Holding, holdings, transferRequest } from './requests'

/** Somebody else has it: after a split, one label may have several holders. */
const isTheirs = ({ cUser, endUseTime }: Holding) => cUser !== context.user.id && !endUseTime
function refusalOf(records: Holding[]) {
  if (Number(records[0]?.materialInfo?.mcdFlag) !== 1) return '该物资暂时不能流转'
  if (!records.some(isTheirs)) return '您已签收了该物资！'
}

/** The user takes over what somebody else holds, by its label. */
export function qslzCtrl(twoCodeId: string) {
  const datas = shallowRef<Holding[]>([])
  const here = stillHere()
  const book = booking()
  const state = loadOnce(async () => {
    datas.value = await holdings({ nowUser: context.user.id, twoCodeId })
    const refusal = refusalOf(datas.value)
    if (refusal && here()) void alert('提示', refusal).then(() => here() && back())
    return !refusal
  })
  const save = once(async () => {
    const theirs = datas.value.find(isTheirs)!
    if (judgeSave(await book(transferRequest(theirs, context.user.id, twoCodeId))) !== 'saved') return
    toast('流转成功！', 'bottom')
    returnTo('qswzlb')
  })
  return { state, datas, save }
}
