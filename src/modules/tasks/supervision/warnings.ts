import type { Params } from '@/core/http'
import { spokenTime } from '@/kit/dates/format'
import { type RowLook, serverPage } from '@/kit/list'
import type { WarnedTower } from './assumed'

export const majors = [
  { code: '1', label: '专业巡视' },
  { code: '2', label: '专项巡视' },
]
/** The same kinds of patrol, as the choices of a condition. */
export const majorItems = majors.map(({ code, label }) => ({ value: code, label }))

/** "杆塔 12 基"; nothing without a count. */
export const countLine = (label: string, count: number | string | undefined, unit: string) =>
  (count ?? '') === '' ? undefined : `${label} ${count} ${unit}`

/** The towers that are due for a professional ("1") or a specialised patrol. */
export const warnedTowers = (major: string, params: Params) =>
  serverPage<WarnedTower>(1, {
    method: 'post',
    url: major === '2' ? '/xunshi/popsbzxxjmx' : '/xunshi/popsbzyxjmx',
    params,
    success: '1',
  })
export const warnedTowerLook = ({ towerName, ownerName, lastTime }: WarnedTower): RowLook => ({
  title: towerName,
  lines: [ownerName && `设备主人：${ownerName}`, lastTime && `上次巡视：${spokenTime(lastTime)}`],
})
