import { context } from '@/core/context'
import { httpBare, type Params } from '@/core/http'
import { goto } from '@/core/screens'
import { type Condition, listFilter } from '@/kit/filter/listFilter'
import { countedPages } from '@/kit/list/countedPages'
import { pagedList } from '@/kit/list/pagedList'

declare module '@/core/context' {
  interface Context {
    /** What the lists behind the statistics are about: a station, a tower, a line, a period. Unset, it does not count. */
    tjdeptId?: string
    tjTower?: string
    xsTjLineId?: string
    jcRwBeginCreateDate?: string
    jcRwEndCreateDate?: string
  }
}

type Row = Record<string, any>
interface Kind {
  title: string
  url: string
  /** The status that means success; the station list has none, and comes in one piece. */
  success?: '0' | '1'
  conditions?: Condition[]
  /** Read once, when the list opens. */
  scope?: () => Params
  draw: (row: Row) => { title?: string; right?: string; lines?: (string | undefined)[] }
  /** The screen that shows the record on its map. */
  open?: (row: Row) => void
}

const byStation = '/dsjTzTj/getTztjYjzInfoDetailByYjz'
const named = (key: string, label: string): Condition => ({ key, label, encode: 'uri' })

/** The records that the figures of the statistics panels count. */
const kinds = {
  dept: {
    title: '运检站列表',
    url: '/dsjTzTj/getTztjYjzInfo',
    conditions: [named('officeName', '运检站名称')],
    scope() {
      Object.assign(context, {
        tjdeptId: undefined,
        jcRwBeginCreateDate: undefined,
        jcRwEndCreateDate: undefined,
      })
      return {}
    },
    draw: row => ({
      title: row.officeName,
      lines: [`线路${row.linecou ?? 0}条 · 杆塔${row.towercou ?? 0}基 · 人员${row.usercou ?? 0}人`],
    }),
    open(row) {
      context.tjdeptId = row.officeId
      goto('deptTzTj', { item: { type: 'office', officeIds: row.officeId } })
    },
  },
  line: {
    title: '线路列表',
    url: byStation,
    success: '1',
    conditions: [named('lineName', '线路名称')],
    scope: () => ({ tjtype: 1, jgid: context.tjdeptId ?? '' }),
    draw: row => ({ title: row.lineName, right: row.voltageGradeStr, lines: [row.officeName] }),
    open: row => goto('lineTzTj', { item: { type: 'line', lineIds: row.id } }),
  },
  tower: {
    title: '杆塔列表',
    url: byStation,
    success: '1',
    conditions: [named('lineName', '线路名称'), { key: 'towerNo', label: '杆塔编号', encode: 'escape', sticky: true }],
    scope: () => ({ tjtype: 3, jgid: context.tjdeptId ?? '' }),
    draw: row => ({ title: row.towerName, lines: [row.officeName] }),
    open(row) {
      // the panel shows the tower it was last left with, unless another one is meant
      context.tjTower = undefined
      goto('towerTzTj', { item: { type: 'tower', towerIds: row.id } })
    },
  },
  user: {
    title: '人员列表',
    url: byStation,
    success: '1',
    conditions: [named('opusername', '姓名')],
    scope: () => ({ tjtype: 4, jgid: context.tjdeptId ?? '' }),
    draw: row => ({ title: row.empName, right: row.positionName, lines: [row.officeName, row.mobileNumber] }),
  },
  scribblings: {
    title: '问题记录列表',
    url: '/dsjTzTj/getScribblingsByLineOrTower',
    success: '0',
    scope: () => ({
      towerId: context.tjTower ?? '',
      lineId: context.xsTjLineId ?? '',
      beginDiscoveryTime: context.jcRwBeginCreateDate ?? '',
      endDiscoveryTime: context.jcRwEndCreateDate ?? '',
    }),
    draw: row => ({ title: row.towerName, right: row.discoveryTime, lines: [row.qtRemarks, row.qtSourceStr] }),
  },
  xs: {
    title: '杆塔巡视列表',
    url: byStation,
    success: '1',
    scope: () => ({ tjtype: 5, id: context.tjTower ?? '', jgid: context.tjdeptId ?? '' }),
    draw: row => ({
      title: row.towerName,
      right: row.opusername,
      lines: [row.intime && `签到：${row.intime}`, row.outtime && `签退：${row.outtime}`],
    }),
  },
} satisfies Record<string, Kind>
export type TzListKind = keyof typeof kinds

export function tzListCtrl(name: TzListKind) {
  const kind: Kind = kinds[name]
  const scope = { userId: context.user.id, ...kind.scope?.() }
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
