import { gotoDefectsReport, type TowerData, towerData } from '@/domain/maps/towers'
import { textOr, type MapWindow } from '@/domain/maps/windows'
import { gotoZYQD } from '@/domain/towers/navigation'
import type { MapTower } from '@/domain/towers/records'
import type { MapInfo } from '@/kit/map/map'

/** What the window of a tower tells of it. */
function towerLines(tower: TowerData, lineName: string): NonNullable<MapInfo['lines']> {
  const of = (field: keyof TowerData) => textOr(tower[field], '')
  const healthy = of('isDanger') === '0'
  return [
    `杆塔型式:${of('towermodel')}`,
    `所属线路：${lineName}`,
    { text: `健康情况:${healthy ? '杆塔健康' : '杆塔有风险'}`, tone: healthy ? 'good' : 'bad' },
    `杆塔材质：${of('towertexture')}`,
    `杆塔性质：${of('towernature')}`,
    `呼高：${of('practicalheight')}, 全高：${of('wholeheight')}`,
    `高程：${textOr(tower.realheight)}`,
    `最后巡检时间：${of('optime')}`,
    `巡检人：${of('username')}  班组：${of('unitName')}`,
    `巡检人电话：${of('moblieno')}`,
    `巡检状态：${of('status')}`,
    `上次巡检至今日(天)：${of('wxjts')}`,
    `平均巡检周期(天)：${of('avgzq')}`,
    `历史巡检次数：${of('xscs')}`,
  ]
}
export const towerWindow = ({ id, towerName }: MapTower, lineName: string): MapWindow => ({
  title: towerName,
  async load() {
    const [tower] = await towerData(id)
    return { lines: tower ? towerLines(tower, lineName) : ['暂无数据'] }
  },
  links: [
    { text: '开始巡视>>>', go: () => gotoZYQD({ id, towerName }) },
    { text: '上报风险>>>', go: () => gotoDefectsReport(id, towerName) },
  ],
})
