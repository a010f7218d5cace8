import { computed, shallowRef } from 'vue'
import { getNowFormatDate } from '@/core/dates'
import { alert, loading, once } from '@/core/feedback'
import { http } from '@/core/http'
import { gotoDetail, whenOutdated } from '@/core/screens'
import { showsTheSame } from '@/kit/form/again'
import { loadOnce } from '@/kit/load/loadOnce'
import { type Arrival, infoDhys, isDepartmentHead, isMine, post, stateOf } from './requests'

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

  /** What is signed. */
  const inspected = () => {
    const arrival = record.value
    return [
      ['物资名称', arrival.materialInfo?.materialName],
      ['规格型号', arrival.materialInfo?.specification],
      ['质量标准代号', arrival.mCode],
      ['进货厂家', arrival.gysName],
      ['来货经办人', arrival.leader],
      ['交货量', arrival.rNum ?? arrival.rnum],
      ['抽签数', arrival.pNum ?? arrival.pnum],
      ['合格数', arrival.aNum ?? arrival.anum],
      ['检验记录', arrival.jcResult],
      ['处理意见', arrival.mah],
      ['检验时间', arrival.otime && getNowFormatDate(arrival.otime)],
      ['检验员', arrival.operater?.name],
    ] as const
  }
  async function sign(maySign: boolean, pFlag: '02' | '03', signerName: string) {
    if (!state.ready) return
    if (!maySign) return alert('提示!', `请联系${signerName}签名!`)
    // the inspector may have corrected it since: nobody signs numbers that he has not read
    if (await loading(() => showsTheSame(inspected, load))) gotoDetail('dhysSign', { id, pFlag })
  }
  return {
    state,
    record,
    facts: computed(() => {
      const { text, tone } = stateOf(record.value)
      return [...inspected(), ['状态', text, tone]] as const
    }),
    leaderSign: once(() => sign(isMine(record.value), '02', '当前验收记录创建人')),
    leader1Sign: once(() => sign(isDepartmentHead(), '03', '物资部门主管')),
  }
}
