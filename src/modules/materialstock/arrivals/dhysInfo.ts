import { computed, shallowRef } from 'vue'
import { alert, loading, once } from '@/core/feedback'
import { http } from '@/core/http'
import { whenOutdated } from '@/core/renewal'
import { gotoDetail } from '@/core/screens'
import { showsTheSame } from '@/kit/form'
import { loadOnce } from '@/kit/load'
import { type Arrival, infoDhys, inspected, isDepartmentHead, isMine, post, signedAs, stateOf } from './requests'

export interface ArrivalParams {
  item: string
  messageId?: string
}

/** The inspection of one delivery. First its inspector signs, then the department head; the server minds the order. */
export function dhysInfoCtrl({ item: id, messageId }: ArrivalParams) {
  const record = shallowRef<Arrival>({})
  async function load() {
    const stored = await infoDhys(id)
    if (!stored) return false
    record.value = stored
  }
  const state = loadOnce(load)
  if (messageId) void http(post('/Material/updateMessPushStatus', { businessId: id }))
  whenOutdated(state.again)

  async function sign(maySign: boolean, pFlag: '02' | '03', signerName: string) {
    if (!maySign) return alert('提示!', `请联系${signerName}签名!`)
    // the inspector may have corrected it since: nobody signs numbers that he has not read
    if (await loading(() => showsTheSame(() => signedAs(record.value), load)))
      gotoDetail('dhysSign', { id, pFlag, read: record.value })
  }
  return {
    state,
    record,
    facts: computed(() => {
      const { text, tone } = stateOf(record.value)
      return [...inspected(record.value), ['状态', text, tone]] as const
    }),
    leaderSign: once(() => sign(isMine(record.value), '02', '当前验收记录创建人')),
    leader1Sign: once(() => sign(isDepartmentHead(), '03', '物资部门主管')),
  }
}
