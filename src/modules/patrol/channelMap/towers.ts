import { gotoDefectsReport, type TowerData, towerData } from '@/domain/maps/towers'
import { textOr, type MapWindow } from '@/domain/maps/windows'
import { gotoZYQD } from '@/domain/towers/navigation'
import type { MapTower } from '@/domain/towers/records'
import type { MapInfo } from '@/kit/map/map'

function towerLines(tower: TowerData, lineName: string): NonNullable<MapInfo['lines']> {
  const shown = (field: keyof TowerData) => textOr(tower[field], '')
  const healthy = shown('isDanger') === '0'
  return [
    `杆塔型式:${shown('towermodel')}`,
    `所属线路：${lineName}`,
    { text: `健康情况:${healthy ? '杆塔健康' : '杆塔有风险'}`, tone: healthy ? 'good' : 'bad' },
    `杆塔材质：${shown('towertexture')}`,
    `杆塔性质：${shown('towernature')}`,
    `呼高：${shown('practicalheight')}, 全高：${shown('wholeheight')}`,
    `高程：${textOr(tower.realheight)}`,
    `最后巡检时间：${shown('optime')}`,
    `巡检人：${shown('username')}  班组：${shown('unitName')}`,
    `巡检人电话：${shown('moblieno')}`,
    `巡检状态：${shown('status')}`,
    `上次巡检至今日(天)：${shown('wxjts')}`,
    `平均巡检周期(天)：${shown('avgzq')}`,
    `历史巡检次数：${shown('xscs')}`,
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
