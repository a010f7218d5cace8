import { reactive } from 'vue'
import { showToastTop } from '@/core/feedback'
import { asList } from '@/core/locals'
import { enterInto } from '@/kit/form'
import { pagedList } from '@/kit/list'
import { ticks } from '@/kit/ticks/ticks'
import type { DayRecord, LineTower, TowerEntry } from './record'
import { recordCheckTower } from './requests'

/** Names a tower by its place along the line: "12#". */
export const byOrder = (order?: string | number | null) => ((order ?? '') === '' ? '' : `${order}#`)
export const towerName = ({ towerNo, orderNum }: LineTower) => towerNo ?? byOrder(orderNum)
export const isAmong = (towers: readonly LineTower[] | undefined, { towerId }: LineTower) =>
  !!towers?.some(tower => tower.towerId === towerId)

export interface TowerChoice {
  record: DayRecord
  entry: TowerEntry
  plan: boolean
}
/** The towers that can be climbed, searched by a range of numbers; a plan leaves out those of today. */
export function towerPanel({ record, entry, plan }: TowerChoice) {
  const range = reactive({ startTowerNo: '', endTowerNo: '' })
  /** Further pages go on with what was searched for, whatever has been typed since. */
  let searched = { ...range }
  const list = pagedList(pageNo => recordCheckTower(pageNo, record, searched))
  const entryKey = plan ? 'plan' : 'today'
  /**
   * Ticked before another search, or before the phone ended the client: until their page has come, they stand above the
   * others.
   */
  let tickedBefore = asList(entry[entryKey])
  const shown = () =>
    [...tickedBefore.filter(tower => !isAmong(list.rows, tower)), ...list.rows].filter(
      tower => !plan || !isAmong(record.towerList, tower),
    )
  const ticked = ticks(shown, { key: tower => tower.towerId, allStaysOn: true, tapped: keepTicks })
  ticked.keys = tickedBefore.map(tower => tower.towerId)
  function keepTicks() {
    enterInto(entry, { [entryKey]: ticked.chosen.map(tower => ({ ...tower })) })
  }

  async function search() {
    const { startTowerNo, endTowerNo } = range
    if (startTowerNo && endTowerNo && Number(startTowerNo) > Number(endTowerNo))
      return showToastTop('结束杆塔必须大于等于起始杆塔')
    searched = { ...range }
    // the towers of a day seldom stand in one range: what was ticked in the last one stays
    tickedBefore = ticked.chosen
    ticked.clear()
    ticked.keys = tickedBefore.map(tower => tower.towerId)
    await list.restart()
  }
  function tickAll() {
    if (shown().length) ticked.tapAll()
  }
  return { range, list, shown, ticked, search, tickAll }
}
