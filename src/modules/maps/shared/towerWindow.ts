import { mapTowers, type TowerData, towerData } from '@/domain/maps/towers'
import { textOr, type MapWindow } from '@/domain/maps/windows'
import { gotoZYQD, travelSheet } from '@/domain/towers/navigation'
import type { FieldMap, InfoLine, MapInfo } from '@/kit/map/map'

/** What the window says of one circuit's tower; `ruled` draws a rule above it. */
function circuitLines(tower: TowerData, ruled = false): InfoLine[] {
  const shown = (field: keyof TowerData) => textOr(tower[field], '')
  const line = `所属线路:${shown('lineName')}`
  const healthy = shown('isDanger') === '0'
  return [
    ruled ? { text: line, tone: 'ruled' } : line,
    `杆塔号:${shown('towerno')}`,
    { text: `健康情况:${healthy ? '杆塔健康' : '杆塔有风险'}`, tone: healthy ? 'good' : 'bad' },
    `杆塔型式:${shown('towermodel')}`,
    `杆塔材质:${shown('towertexture')}`,
    `杆塔性质:${shown('towernature')}`,
    `呼高:${shown('practicalheight')}, 全高:${shown('wholeheight')}`,
    `高程:${textOr(tower.realheight)}`,
    `最后巡检时间:${shown('optime')}`,
    `巡检人:${shown('username')}  班组:${shown('unitName')}`,
    `巡检人电话:${shown('moblieno')}`,
    `上次巡检至今日(天):${shown('wxjts')}`,
    `平均巡检周期(天):${shown('avgzq')}`,
    `历史巡检次数:${shown('xscs')}`,
  ]
}

/** What the window says of a tower, its links, and below them the other circuits on the same tower. */
function towerContent([tower, ...others]: TowerData[]): Partial<MapInfo> {
  if (!tower) return { lines: ['暂无数据'] }
  const { id, towername, jdgps, wdgps } = tower
  const below = others.flatMap((other, index) => circuitLines(other, index > 0))
  return {
    lines: circuitLines(tower),
    links: [
      { text: '开始巡视>>>', go: () => gotoZYQD({ id, towerName: towername }) },
      { text: '杆塔导航>>>', go: () => travelSheet({ wdgps, jdgps }, towername) },
    ],
    below: others.length ? [{ text: '同塔双回信息:', tone: 'bold' }, ...below] : [],
  }
}

/** The window of a tower. Its content is asked for at each tap. */
export const towerWindow = ({ id }: { id: string }): MapWindow => ({
  title: '杆塔信息',
  load: async () => towerContent(await towerData(id)),
})

/** The towers of a map on which a tap opens windows: each has its `towerWindow`. */
export const towersWithWindows = (map: FieldMap) => mapTowers(map, towerWindow, { dragFlag: 1 })
