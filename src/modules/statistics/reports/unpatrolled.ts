import { alert, busy } from '@/core/feedback'
import { type Answer, httpBare, type Params } from '@/core/http'
import { refusalText } from '@/core/refusals'
import { type Figures, tableOf } from '@/kit/report/figures'
import { openFigures } from '@/kit/report/openFigures'
import type { Column } from '@/kit/table/columns'
import { showTowerRecords, towerRecords } from '@/domain/towers/towerRecords'

/** A tower behind a figure of the statistics. */
export interface CountedTower {
  id: string
  deptId?: string
  towerName?: string
  lineName?: string
}
/** Most towers are named after their line. */
const nameOf = ({ towerName = '', lineName = '' }: CountedTower) =>
  towerName.includes(lineName) ? towerName : `${lineName} ${towerName}`
export const towerColumns: Column<CountedTower>[] = [{ label: '杆塔', text: nameOf }]

async function showPopupTowerOpDetail(tower: CountedTower, deptId?: string) {
  const found = await towerRecords({ opobjid: tower.id, deptId: deptId || undefined })
  if (found) void showTowerRecords({ title: '巡视记录', records: found.opList, close: '确定', withOpType: true })
}

/** For which office a tower's visits are asked. */
type OfficeOf = (tower: CountedTower) => string | undefined
/** Towers that lead to their visits. */
export const towersWithVisits = (towers: CountedTower[], officeOf: OfficeOf): Figures => ({
  table: tableOf(towers, towerColumns, {
    tap: tower => () => showPopupTowerOpDetail(tower, officeOf(tower)),
    hint: '点击杆塔查看巡视记录',
  }),
})

/** The towers that a plan, a task or a line (`of`) has not reached. The list opens only when they have come. */
export async function showWeixunGanta(url: string, params: Params, officeOf: OfficeOf, of?: string) {
  const timeout = 40_000
  const title = `${of ?? ''}未巡视杆塔`
  const towers = await busy('加载中...', () =>
    httpBare<CountedTower[] | Answer>({ method: 'get', url, params, timeout }),
  )
  if (!Array.isArray(towers)) return void alert(title, refusalText(towers) || '暂无数据')
  await openFigures(title, async () => towersWithVisits(towers, officeOf))
}
