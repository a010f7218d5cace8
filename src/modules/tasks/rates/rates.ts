import { showSheet } from '@/core/feedback'
import { httpBare, type Params } from '@/core/http'
import { asList } from '@/core/locals'
import { goto } from '@/core/screens'
import { figure } from '@/kit/chart/charts'
import type { TowersParams } from './xsTowerDetail'

export type Figure = number | string | null
type Counts = 'zgts' | 'yxsgts' | 'wxs' | 'wpzx' | 'wpyx' | `${'zy' | 'zx'}${'zgts' | 'yxsgts' | 'wxs' | 'yxs'}`
type Rates = 'gtddl' | 'zyxsl' | 'zxxsl' | 'xunshiRate' | 'uavddl' | 'rxddl'
/** How far the patrols of a station or a line have come: `zy` professional, `zx` specialised, `wp` by camera. */
export interface RateRow extends Partial<Record<Counts | Rates, Figure>> {
  officeId?: string
  officeName?: string
  lineId?: string
  lineName?: string
}
export async function getXsSumTj(params: Params, timeout: number) {
  return asList(
    (await httpBare<{ list?: RateRow[] }>({ method: 'get', url: '/trans/getXsSumTj', params, timeout })).list,
  )
}

/** "85.50%" and 85.5 both read "85.5%". */
export const rateText = (rate: unknown) => (figure(rate) === undefined ? undefined : `${figure(rate)}%`)

/** What `RateRing.vue` draws. */
export interface Ring {
  label: string
  color: string
  rest?: Figure
  done?: Figure
  middle?: Figure
  /** The verb of the two figures beside the ring: "已巡视：58", "未巡视：19". Without one they are not written. */
  verb?: '巡视' | '到达' | '完成'
  open?: () => unknown
}
export const colors = { arrival: '#52C41A', professional: '#FFAE00', specialised: '#FF4837', camera: '#16B0FF' }

/** Leads to the towers behind a rate: those that were patrolled, or those that were not. */
export const openTowers = (
  state: 'xsTowerDetail' | 'xsMajorTowerDetail',
  remark: string,
  of: Omit<TowersParams, 'type'>,
) =>
  showSheet({
    remark,
    buttons: [{ text: '已巡视杆塔' }, { text: '未巡视杆塔' }],
    checkBack: which =>
      goto(state, { deptId: '', lineId: '', major: '', machineFlag: '', ...of, type: which ? '2' : '1' }),
  })
