import { computed, reactive } from 'vue'
import { context } from '@/core/context'
import type { DictItem } from '@/core/dicts'
import { pick } from '@/core/feedback'
import { getPosition } from '@/core/position'
import { whenOutdated } from '@/core/renewal'
import { goto } from '@/core/screens'
import { localDictItems } from '@/domain/baseData/baseData'
import { openOfflineReport } from '../reports/openReport'
import { nearestFirst, placeOfList } from '@/domain/offlineVisit/listedTowers'
import { pagedList } from '@/kit/list'
import { pickAmong } from '@/kit/pick/pickRows'
import { gotoQianDao } from './target'
import { readTasks, type TaskRow } from './taskRows'

/** The filter that the user has chosen in one of the menus. */
interface Query {
  /** Which of the `tests` a row has to pass. */
  type: keyof typeof tests
  value: string
  /** What the menu shows as chosen. */
  label: string
}
declare module '@/core/context' {
  interface Context {
    queryEntity?: Query
  }
}

const tests = {
  // one tower
  '-1': (row, value) => row.id === value,
  // 监察
  '-2': row => row.workContent === '2',
  // one status
  '-3': (row, value) => row.opstatus === value,
  // 日常
  '1': row => row.workType === '-1',
  // one sort of 周期
  '2': (row, value) => row.workType === value,
  // one sort of 特殊
  '3': (row, value) => row.workContent === value,
} satisfies Record<string, (row: TaskRow, value: string) => boolean>

/** The entry of each menu that lifts the filter. */
const everything = '全部'
const statuses = [
  { value: '-1', label: '未巡视' },
  { value: '1', label: '巡视中' },
  { value: '2', label: '已完成' },
]

/** The towers of the user's tasks of today, as the phone has last received them. */
export function qianDaoTaskList_offlineCtrl() {
  const view = reactive({
    /** The text that the user searches for. */
    placeholder: '',
    /** Whether only the rows are shown that fit the filter and the text. A load that the user calls for shows all. */
    filtered: false,
    workTypeList: [] as DictItem[],
    workContentList: [] as DictItem[],
  })
  /** Spaces alone are no text. */
  const searchText = () => (view.placeholder.trim() ? view.placeholder : '')
  /** The text that the rows were read with. */
  let readWith = ''
  /** Whether `filtered` outlasts the running load, because it came by itself or the user has filtered since. */
  let keepsFilter = false
  const place = placeOfList(quiet => getPosition({ quiet, approximate: true }).catch(() => undefined))
  const list = pagedList<TaskRow>(
    async () => {
      keepsFilter = false
      const position = await place.at()
      view.workTypeList = await localDictItems('work_type')
      view.workContentList = await localDictItems('work_content')
      readWith = searchText()
      // the distances read "50米以内", not "50米内"
      return nearestFirst(await readTasks(readWith, view.workTypeList, view.workContentList), position, '以')
    },
    {
      renewed() {
        if (!keepsFilter) view.filtered = false
      },
    },
  )
  function renew() {
    const renewal = list.renew()
    // set after `renew`, as a load begins with false
    keepsFilter = true
    return renewal
  }
  whenOutdated(() => place.renewing(renew))

  const query = () => (view.filtered ? context.queryEntity : undefined)
  /** The rows that are shown. */
  const lists = computed(() => {
    if (!view.filtered) return list.rows
    const named = list.rows.filter(row => row.tower_name?.includes(searchText()))
    const chosen = query()
    return chosen ? named.filter(row => tests[chosen.type](row, chosen.value)) : named
  })
  /** Applies the text and the filter to the rows. */
  async function inspection() {
    // rows that were read with "东山" include all that fit "东山线", but not those that fit "西山"
    if (!searchText().includes(readWith)) await list.refresh()
    keepsFilter = true
    view.filtered = true
  }
  function filterBy(chosen?: Query) {
    context.queryEntity = chosen
    return inspection()
  }

  const count = (test: (row: TaskRow) => boolean) => list.rows.filter(test).length
  /** The lines with their towers. The line of the nearest tower comes first. */
  const lineList = () =>
    [...new Set(list.rows.map(row => row.line_id))].map(id => {
      const rows = list.rows.filter(row => row.line_id === id)
      const towerList = [...new Map(rows.map(row => [row.id, row])).values()]
      return { id, name: rows[0].line_name ?? '', towerList, shuliang: rows.length }
    })
  /** A menu of entries with their counts, below one that lifts the filter. */
  async function menu<T>(title: string, entries: T[], label: (entry: T) => string) {
    const labelOf = (entry: T | typeof everything) => (entry === everything ? everything : label(entry))
    const chosen = await pickAmong(title, [everything, ...entries], labelOf)
    if (chosen !== everything) return chosen
    await filterBy()
  }
  async function submenu(title: string, type: '2' | '3', items: DictItem[]) {
    const item = await pick(title, items, ({ label }) => label)
    if (item) await filterBy({ type, value: item.value, label: item.label })
  }
  const kinds = {
    日常: () => filterBy({ type: '1', value: '', label: '日常' }),
    周期: () => submenu('周期', '2', view.workTypeList),
    特殊: () => submenu('特殊', '3', view.workContentList),
    监察: () => filterBy({ type: '-2', value: '2', label: '监察' }),
  }
  async function selectSHType() {
    const names = Object.keys(kinds) as (keyof typeof kinds)[]
    const kind = await menu('巡视类型', names, name => `${name}(${count(row => row.xunshiTypeStrs === name)})`)
    if (kind) await kinds[kind]()
  }
  async function changStatus() {
    const labelOf = ({ value, label }: DictItem) => `${label}(${count(row => row.opstatus === value)})`
    const status = await menu('巡视状态', statuses, labelOf)
    if (status) await filterBy({ type: '-3', ...status })
  }
  /** The user chooses a tower by its line. */
  async function sline() {
    const line = await menu('线路', lineList(), ({ name, shuliang }) => `${name}(${shuliang})`)
    const tower = line && (await pickAmong(line.name, line.towerList, row => row.tower_name ?? ''))
    if (tower) await filterBy({ type: '-1', value: tower.id, label: tower.tower_no ?? '' })
  }
  function menus() {
    const chosen = query()
    const labelIn = (...types: Query['type'][]) => (chosen && types.includes(chosen.type) ? chosen.label : '')
    return [
      { name: '类型', chosen: labelIn('1', '2', '3', '-2'), open: selectSHType },
      { name: '状态', chosen: labelIn('-3'), open: changStatus },
      { name: '线路', chosen: labelIn('-1'), open: sline },
    ]
  }

  /** The task is about a channel: its reports name no tower, and the user can check in for the channel. */
  const isChannel = (row: TaskRow) => row.type === '2'
  return {
    view,
    list,
    lists,
    menus,
    inspection,
    isChannel,
    open: gotoQianDao,
    openChannel: (qianDaoTowerParams: TaskRow) => goto('qianDao_tdkh_offline', { qianDaoTowerParams }),
    gotoDefectsReport: (row: TaskRow) => openOfflineReport(isChannel(row) ? {} : row),
  }
}
