import { computed, shallowRef } from 'vue'
import { getNowFormatDate } from '@/core/dates'
import { alert } from '@/core/feedback'
import { http } from '@/core/http'
import { gotoDetail, whenOutdated } from '@/core/screens'
import { loadOnce } from '@/kit/load/loadOnce'
import { type Arrival, infoDhys, isDepartmentHead, isMine, post, stateOf } from './requests'

export interface ArrivalParams {
  item: string
  messageId?: string
}

/** The inspection of one delivery. First its inspector signs, then the department head; the server minds the order. */
export function dhysInfoCtrl({ item: id, messageId }: ArrivalParams) {
  const record = shallowRef<Arrival>({})
  const state = loadOnce(async () => {
    const stored = await infoDhys(id)
    if (!stored) return false
    record.value = stored
  })
  if (messageId) void http(post('/Material/updateMessPushStatus', { businessId: id }))
  whenOutdated(state.again)

  function sign(maySign: boolean, pFlag: '02' | '03', signerName: string) {
    if (!state.ready) return
    if (maySign) gotoDetail('dhysSign', { id, pFlag })
    else void alert('提示!', `请联系${signerName}签名!`)
  }
  return {
    state,
    record,
    facts: computed(() => {
      const arrival = record.value
      const { text, tone } = stateOf(arrival)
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
        ['状态', text, tone],
      ] as const
    }),
    leaderSign: () => sign(isMine(record.value), '02', '当前验收记录创建人'),
    leader1Sign: () => sign(isDepartmentHead(), '03', '物资部门主管'),
  }
}
