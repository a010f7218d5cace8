import { context } from '@/core/context'
import { httpBare, type Params } from '@/core/http'
import { goto } from '@/core/screens'
import { type Condition, listFilter } from '@/kit/filter/listFilter'
import { countedPages } from '@/kit/list/countedPages'
import { pagedList } from '@/kit/list/pagedList'
import { forgetPeriod } from '../map/period'
import type { PatrolRecord, ProblemNote, StationFigures } from '../map/records'

/** What a list is about: a station, a tower, a line, a period. What is not given does not count. */
export interface TzScope {
  tjdeptId?: string
  tjTower?: string
  xsTjLineId?: string
  jcRwBeginCreateDate?: string
  jcRwEndCreateDate?: string
}

/** Each list has the members of its own kind of record. */
type Row = StationFigures &
  ProblemNote &
  PatrolRecord & {
    lineName?: string
    voltageGradeStr?: string
    empName?: string
    positionName?: string
    mobileNumber?: string
  }
interface Kind {
  title: string
  url: string
  /** The status that means success; the station list has none, and comes in one piece. */
  success?: '0' | '1'
  conditions?: Condition[]
  scope?: (given: TzScope) => Params
  draw: (row: Row) => { title?: string; right?: string; lines?: (string | undefined)[] }
  /** The screen that shows the record on its map. */
  open?: (row: Row) => void
}

const byStation = '/dsjTzTj/getTztjYjzInfoDetailByYjz'
const named = (key: string, label: string): Condition => ({ key, label, encode: 'uri' })

export type TzListKind = 'dept' | 'line' | 'tower' | 'user' | 'scribblings' | 'xs'
/** The records that the figures of the statistics panels count. */
const kinds: Record<TzListKind, Kind> = {
  dept: {
    title: '运检站列表',
    url: '/dsjTzTj/getTztjYjzInfo',
    conditions: [named('officeName', '运检站名称')],
    draw: row => ({
      title: row.officeName,
      lines: [`线路${row.linecou ?? 0}条 · 杆塔${row.towercou ?? 0}基 · 人员${row.usercou ?? 0}人`],
    }),
    open: row => goto('deptTzTj', { item: { type: 'office', officeIds: row.officeId } }),
  },
  line: {
    title: '线路列表',
    url: byStation,
    success: '1',
    conditions: [named('lineName', '线路名称')],
    scope: given => ({ tjtype: 1, jgid: given.tjdeptId ?? '' }),
    draw: row => ({ title: row.lineName, right: row.voltageGradeStr, lines: [row.officeName] }),
    open: row => goto('lineTzTj', { item: { type: 'line', lineIds: row.id } }),
  },
  tower: {
    title: '杆塔列表',
    url: byStation,
    success: '1',
    conditions: [named('lineName', '线路名称'), { key: 'towerNo', label: '杆塔编号', encode: 'escape', sticky: true }],
    scope: given => ({ tjtype: 3, jgid: given.tjdeptId ?? '' }),
    draw: row => ({ title: row.towerName, lines: [row.officeName] }),
    open: row => goto('towerTzTj', { item: { type: 'tower', towerIds: row.id } }),
  },
  user: {
    title: '人员列表',
    url: byStation,
    success: '1',
    conditions: [named('opusername', '姓名')],
    scope: given => ({ tjtype: 4, jgid: given.tjdeptId ?? '' }),
    draw: row => ({ title: row.empName, right: row.positionName, lines: [row.officeName, row.mobileNumber] }),
  },
  scribblings: {
    title: '问题记录列表',
    url: '/dsjTzTj/getScribblingsByLineOrTower',
    success: '0',
    scope: given => ({
      towerId: given.tjTower ?? '',
      lineId: given.xsTjLineId ?? '',
      beginDiscoveryTime: given.jcRwBeginCreateDate ?? '',
      endDiscoveryTime: given.jcRwEndCreateDate ?? '',
    }),
    draw: row => ({ title: row.towerName, right: row.discoveryTime, lines: [row.qtRemarks, row.qtSourceStr] }),
  },
  xs: {
    title: '杆塔巡视列表',
    url: byStation,
    success: '1',
    scope: given => ({ tjtype: 5, id: given.tjTower ?? '', jgid: given.tjdeptId ?? '' }),
    draw: row => ({
      title: row.towerName,
      right: row.opusername,
      lines: [row.intimeStr && `签到：${row.intimeStr}`, row.outtimeStr && `签退：${row.outtimeStr}`],
    }),
  },
}

export function tzListCtrl(name: TzListKind, given: TzScope = {}) {
  const kind = kinds[name]
  // the stations are where a new look at the figures begins
  if (name === 'dept') forgetPeriod()
  const scope = { userId: context.user.id, ...kind.scope?.(given) }
  const filter = kind.conditions && listFilter(kind.conditions, { search: () => list.refresh() })
  const params = (): Params => ({ ...scope, ...filter?.params() })
  const { success, url } = kind
  const list = pagedList<Row>(
    success
      ? countedPages(url, params, { method: 'get', success })
      : async pageNo => {
          const what = { method: 'get', url, params: { ...params(), pageNo, pageSize: 8 }, timeout: 15000 } as const
          return { rows: (await httpBare<{ list?: Row[] } | null>(what))?.list ?? [], more: false }
        },
  )
  return { title: kind.title, list, filter, draw: kind.draw, open: kind.open }
}
