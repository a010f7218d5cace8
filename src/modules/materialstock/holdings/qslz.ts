import { shallowRef } from 'vue'
import { context } from '@/core/context'
import { alert, once, pick, toast } from '@/core/feedback'
import { http } from '@/core/http'
import { hasStored } from '@/core/refusals'
import { back, returnTo, whetherShown } from '@/core/screens'
import { judgeSave } from '@/domain/material/answers'
import { saving, stepTaken } from '@/kit/saving'
import { loadOnce } from '@/kit/load'
import { type Holding, holdings, isTheirs, listedHoldings, quantityOf, transferRequest } from './requests'

const nameOf = (holding: Holding) =>
  [`${holding.cUserName ?? ''} × ${quantityOf(holding) ?? '未知'}`, holding.rootName].filter(Boolean).join('　')
function refusalOf(records: Holding[]) {
  if (Number(records[0]?.materialInfo?.mcdFlag) !== 1) return '该物资暂时不能流转'
  if (!records.some(isTheirs)) return '您已签收了该物资！'
}

/** The user takes over what a colleague holds: he has scanned its label. */
export function qslzCtrl(twoCodeId: string) {
  const datas = shallowRef<Holding[]>([])
  const here = whetherShown()
  const ofLabel = () => ({ nowUser: context.user.id, twoCodeId })
  const state = loadOnce(async () => {
    datas.value = await holdings(ofLabel())
    const refusal = refusalOf(datas.value)
    if (refusal && here()) void alert('提示', refusal).then(() => here() && back())
    return !refusal
  })
  const take = saving({
    about: ({ id }: Holding) => id,
    async send(theirs: Holding) {
      const answer = await http(transferRequest(theirs, context.user.id, twoCodeId))
      if (hasStored(answer, '0')) return true
      // he may have passed it on meanwhile: the screen shows who has it now, or says that it is the user himself
      await state.again().catch(() => {})
      return void (state.ready && judgeSave(answer, { success: '0' }))
    },
    lookUp: stepTaken({
      sent: ({ id }: Holding) => ({ id, before: datas.value.map(holding => holding.id) }),
      from: () => false, // the colleague's holding had not ended
      async now({ id: theirs, before }) {
        const listed = await listedHoldings(ofLabel())
        if ('refused' in listed) return undefined
        const record = listed.rows.find(({ id }) => id === theirs)
        // whoever has taken it over has a new holding; so has a colleague who took another quantity out of the box
        const added = listed.rows.filter(({ id }) => !before.includes(id))
        const newHolding = added.find(({ cUser }) => cUser === context.user.id) ?? added[0]
        // `by` is the user's own id, or a colleague's name, which the user then reads
        const by = newHolding?.cUser === context.user.id ? newHolding.cUser : newHolding?.cUserName
        return record && { record, at: !!record.endUseTime, by }
      },
      overtaken: back,
    }),
    settled: () => toast('流转成功！', 'bottom'),
    leave: () => returnTo('qswzlb'),
  })
  const save = once(async () => {
    const offered = datas.value.filter(isTheirs)
    // quantities out of one box share its label: only the user knows which of them he is being given
    const theirs = offered.length > 1 ? await pick('请选择要接收的物资', offered, nameOf) : offered[0]
    if (theirs) await take(theirs)
  })
  return { state, datas, save }
}
