import { mapTowers, type TowerData, towerData } from '@/domain/maps/towers'
import { textOr, type MapWindow } from '@/domain/maps/windows'
import { gotoZYQD, travelSheet } from '@/domain/towers/navigation'
import type { FieldMap, InfoLine, MapInfo } from '@/kit/map/map'

function circuit(tower: TowerData, ruled = false): InfoLine[] {
  const of = (field: keyof TowerData) => textOr(tower[field], '')
  const line = `所属线路:${of('lineName')}`
  const healthy = of('isDanger') === '0'
  return [
    ruled ? { text: line, tone: 'ruled' } : line,
    `杆塔号:${of('towerno')}`,
    { text: `健康情况:${healthy ? '杆塔健康' : '杆塔有风险'}`, tone: healthy ? 'good' : 'bad' },
    `杆塔型式:${of('towermodel')}`,
    `杆塔材质:${of('towertexture')}`,
    `杆塔性质:${of('towernature')}`,
    `呼高:${of('practicalheight')}, 全高:${of('wholeheight')}`,
    `高程:${textOr(tower.realheight)}`,
    `最后巡检时间:${of('optime')}`,
    `巡检人:${of('username')}  班组:${of('unitName')}`,
    `巡检人电话:${of('moblieno')}`,
    `上次巡检至今日(天):${of('wxjts')}`,
    `平均巡检周期(天):${of('avgzq')}`,
    `历史巡检次数:${of('xscs')}`,
  ]
}

/** The tower with its links, then the other circuits on the same structure. */
function towerContent([tower, ...others]: TowerData[]): Partial<MapInfo> {
  if (!tower) return { lines: ['暂无数据'] }
  const { id, towername, jdgps, wdgps } = tower
  const below = others.flatMap((other, index) => circuit(other, index > 0))
  return {
    lines: circuit(tower),
    links: [
      { text: '开始巡视>>>', go: () => gotoZYQD({ id, towerName: towername }) },
      { text: '杆塔导航>>>', go: () => travelSheet({ wdgps, jdgps }, towername) },
    ],
    below: others.length ? [{ text: '同塔双回信息:', tone: 'bold' }, ...below] : [],
  }
}

/** What a tower says at a tap; it is asked for each time. */
export const towerWindow = ({ id }: { id: string }): MapWindow => ({
  title: '杆塔信息',
  load: async () => towerContent(await towerData(id)),
})

/** The towers of a `mapWithWindows`, each of which opens that window. */
export const towersWithWindows = (map: FieldMap) => mapTowers(map, towerWindow, { dragFlag: 1 })
