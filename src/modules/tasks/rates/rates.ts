import { choose } from '@/core/feedback'
import type { Params } from '@/core/http'
import { asList } from '@/core/locals'
import { goto } from '@/core/screens'
import { figure } from '@/kit/chart/charts'
import { unrefusedBare } from '@/kit/load'
import type { TowersParams } from './xsTowerDetail'

export type Figure = number | string | null
type Counts = 'zgts' | 'yxsgts' | 'wxs' | 'wpzx' | 'wpyx' | `${'zy' | 'zx'}${'zgts' | 'yxsgts' | 'wxs' | 'yxs'}`
type Rates = 'gtddl' | 'zyxsl' | 'zxxsl' | 'xunshiRate' | 'uavddl' | 'rxddl'
/**
 * The patrol counts and rates of a station or a line: `zy` professional, `zx` specialised, `wp` by camera. Here `zgts`
 * are the towers that were not patrolled; in the rows of the reports it is the number of all.
 */
export interface RateRow extends Partial<Record<Counts | Rates, Figure>> {
  officeId?: string
  officeName?: string
  lineId?: string
  lineName?: string
}
export async function getXsSumTj(params: Params, timeout: number) {
  return asList(
    (await unrefusedBare<{ list?: RateRow[] }>({ method: 'get', url: '/trans/getXsSumTj', params, timeout })).list,
  )
}

/** "85.50%" and 85.5 both read "85.5%". */
export const rateText = (rate: unknown) => (figure(rate) === undefined ? undefined : `${figure(rate)}%`)

/** What `RateRing.vue` draws. */
export interface Ring {
  label: string
  color: string
  /** The number that is not done. */
  rest?: Figure
  done?: Figure
  /** The text in the middle of the ring. */
  middle?: Figure
  /** Writes `done` and `rest` beside the ring: "已巡视：58", "未巡视：19". */
  verb?: '巡视' | '到达' | '完成'
  open?: () => unknown
}
export const colors = { arrival: '#52C41A', professional: '#FFAE00', specialised: '#FF4837', camera: '#16B0FF' }

type Reached = [rest?: Figure, done?: Figure]
/** The patrols of a station or a line: on the whole, professional, specialised and by camera. */
export const ringsOf = (row: RateRow, professional: Reached, specialised: Reached) =>
  [
    { label: '到位', color: colors.arrival, reached: [row.zgts, row.yxsgts], middle: row.gtddl },
    { label: '专业', color: colors.professional, reached: professional, middle: row.zyxsl },
    { label: '专项', color: colors.specialised, reached: specialised, middle: row.zxxsl },
    { label: '微拍', color: colors.camera, reached: [row.wpzx, row.wpyx], middle: row.xunshiRate },
  ].map(({ reached: [rest, done], ...ring }): Ring => ({ ...ring, rest, done, verb: '巡视' }))

/** Asks whether the patrolled towers behind a rate are wanted or the others, and lists them. */
export async function openTowers(
  state: 'xsTowerDetail' | 'xsMajorTowerDetail',
  title: string,
  scope: Omit<TowersParams, 'type'>,
) {
  const button = await choose(title, [{ text: '已巡视杆塔' }, { text: '未巡视杆塔' }])
  if (button === undefined) return
  const type = button === 0 ? '1' : '2'
  goto(state, { deptId: '', lineId: '', major: '', machineFlag: '', ...scope, type })
}
