import { showToastTop } from '@/core/feedback'
import { type Params, tellRefused } from '@/core/http'
import { asList, saveSetting, setting } from '@/core/locals'
import { whenOutdated } from '@/core/renewal'
import { goto } from '@/core/screens'
import { browseTowerRecords } from '@/domain/towers/towerRecords'
import { keptDays } from '@/kit/dates/keptDays'
import { listFilter } from '@/kit/filter/listFilter'
import { contains, listScreen, type RowLook, serverPage } from '@/kit/list'
import { unrefusedBare } from '@/kit/load'
import type { PatrolledGroup } from './assumed'
import { countLine, majorItems } from './warnings'

declare module '@/core/locals' {
  interface Settings {
    /** The query begins with the teams (1) or with all lines (2). */
    queryParams_queryTower: { queryType: number }
  }
}

/** Goes from list to list: the days, the kind of patrol and, below a team, its id. */
export type Scope = { startDateStr: string; endDateStr: string; major?: string; deptId?: string }
interface QueriedTower {
  id: string
  towerNo?: string
  /** The tower's place along the line, from 1. */
  ordernum?: number | string
  /** 0: not patrolled in the chosen days. */
  status?: number | string
}
const onePage = <R>(rows: R[]) => ({ rows, more: false })
const groupLook = ({ name, lineName, lineNum, towerNum, xsNum }: PatrolledGroup): RowLook => ({
  title: name ?? lineName,
  right: countLine('已巡', xsNum, '基'),
  lines: [countLine('线路', lineNum, '条'), countLine('杆塔', towerNum, '基')],
})

async function loadGroups(byLine: boolean, params: Params) {
  const get = <T>(url: string, params: Params) => unrefusedBare<T>({ method: 'get', url, params, timeout: 30_000 })
  const rows = byLine
    ? (await get<{ lineList?: PatrolledGroup[] }>('/bas/getAllLine', { ...params, status: 1 })).lineList
    : await get<PatrolledGroup[]>('/bas/getBanzuAndLineNum', params)
  if (!Array.isArray(rows) || (byLine && !rows.length)) tellRefused(() => showToastTop('暂无数据'))
  return asList(rows)
}

/**
 * Which towers were patrolled in some days, and by whom. The user goes from a team to its lines, or begins with all
 * lines; then to the towers of a line, and to their records.
 */
export function queryTowerOpCtrl() {
  const period = keptDays('queryTower')
  const filter = listFilter(
    [
      { key: 'lineName', label: '线路名称' },
      { key: 'major', label: '巡视类型', items: majorItems },
    ],
    { resetSearches: true },
  )
  const scope = (): Scope => ({
    startDateStr: period.from,
    endDateStr: period.to,
    major: String(filter.params().major) || undefined,
  })
  const lineName = () => String(filter.params().lineName).trim()
  /** The loaded groups by tab and conditions. A tab opened again shows them, except in a search by line name. */
  const loaded = new Map<string, PatrolledGroup[]>()
  let shownTab = ''
  whenOutdated(() => loaded.clear())

  return listScreen<PatrolledGroup>({
    title: '杆塔巡视查询',
    tabs: {
      items: [
        { code: '1', label: '按班组' },
        { code: '2', label: '按线路' },
      ],
      first: String(setting('queryParams_queryTower')?.queryType),
    },
    period,
    filter,
    async pages({ tab }) {
      const params = { ...scope(), lineName: lineName() }
      const key = JSON.stringify([tab, params])
      const isTabChange = tab !== shownTab
      shownTab = tab
      saveSetting('queryParams_queryTower', { queryType: Number(tab) })
      const loadedBefore = isTabChange && !params.lineName ? loaded.get(key) : undefined
      const rows = loadedBefore ?? (await loadGroups(tab === '2', params))
      if (rows.length) loaded.set(key, rows)
      else loaded.delete(key)
      return onePage(rows)
    },
    row: groupLook,
    open: (group, tab) =>
      tab === '2'
        ? goto('queryTowerOpTowers', { line: group, scope: scope() })
        : goto('queryTowerOpLines', { team: group, scope: { ...scope(), deptId: group.id }, lineName: lineName() }),
  })
}

export const queryTowerOpLinesCtrl = ({
  team,
  scope,
  lineName,
}: {
  team: PatrolledGroup
  scope: Scope
  lineName?: string
}) =>
  listScreen<PatrolledGroup>({
    title: team.name ?? '线路',
    search: { placeholder: '请输入线路名称', finds: (line, text) => contains(line.lineName, text) },
    pages({ pageNo }) {
      const params = { ...scope, lineName: lineName || undefined }
      return serverPage(pageNo, { method: 'get', url: '/bas/getLineByBanzu', params, success: null })
    },
    row: groupLook,
    open: line => goto('queryTowerOpTowers', { line, scope }),
  })

/** "12" finds every tower whose number contains 12; "3 9" finds the third to the ninth tower along the line. */
function hasNumber({ towerNo = '', ordernum }: QueriedTower, text: string) {
  const [first, last] = text.split(/\s+/)
  if (last === undefined) return contains(String(towerNo), text)
  return Number(ordernum) >= Number(first) && Number(ordernum) <= Number(last)
}
const isPatrolled = (tower: QueriedTower) => String(tower.status) !== '0'

async function showPopupTowerOpDetail(tower: QueriedTower, { deptId, startDateStr, endDateStr }: Scope) {
  // of a tower that was not patrolled in these days, the records of all days are shown
  const days = isPatrolled(tower) && { startDateStr: `${startDateStr} 00:00:00`, endDateStr: `${endDateStr} 23:59:59` }
  await browseTowerRecords({ opobjid: tower.id, deptId, ...days })
}

export const queryTowerOpTowersCtrl = ({ line, scope }: { line: PatrolledGroup; scope: Scope }) =>
  listScreen<QueriedTower>({
    title: line.lineName ?? '杆塔',
    search: { placeholder: '杆塔号，或以空格分开的起止序号', finds: hasNumber },
    async pages() {
      const params = { lineId: line.id, ...scope }
      const request = { method: 'get', url: '/bas/getTowerOpDetailList', params, timeout: 150_000 } as const
      const towers = new Map<string, QueriedTower>()
      for (const tower of asList(await unrefusedBare<QueriedTower[]>(request)))
        if (!towers.has(tower.id)) towers.set(tower.id, tower)
      if (!towers.size) tellRefused(() => showToastTop('该线路下无杆塔'))
      return onePage([...towers.values()])
    },
    row: tower => ({
      title: `${tower.towerNo ?? ''}号`,
      ...(isPatrolled(tower) ? { right: '已巡视', tone: 'good' } : { right: '未巡视' }),
    }),
    open: tower => showPopupTowerOpDetail(tower, scope),
  })
