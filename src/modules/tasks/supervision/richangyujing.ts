import { reactive, shallowRef } from 'vue'
import { context } from '@/core/context'
import { formatDay } from '@/core/dates'
import { http } from '@/core/http'
import { asList } from '@/core/locals'
import { onNewDay } from '@/core/renewal'
import { beforeLeaving, goto, whetherShown } from '@/core/screens'
import type { Member } from '@/domain/pick/staff'
import { monthStrip } from '@/kit/dates/monthStrip'
import { listFilter } from '@/kit/filter/listFilter'
import { counted, listScreen, type RowLook, serverPage } from '@/kit/list'
import type { WarnedDetections, WarnedLine, WarnedTower } from './assumed'
import { menuOfBottom_yjCtrl } from './menuOfBottom_yj'
import { countLine, majors, warnedTowerLook, warnedTowers } from './warnings'

declare module '@/core/context' {
  interface Context {
    /** The month of the detection warnings, "yyyy-MM". */
    jc_month?: string
  }
}

/** The tab of the detections. The other tabs are those of `majors`. */
export const detection = '3'
/** A row of any tab. */
type Warning = WarnedLine & WarnedTower & WarnedDetections

async function loadEmps() {
  const params = { deptId: context.user.office?.id }
  const { t } = await http<Member[]>({ method: 'get', url: '/xunshi/getBzEmps', params })
  return asList(t).map(({ id, empName }) => ({ value: id, label: empName }))
}
/** This month and the next two. */
function comingMonths(today = new Date()) {
  return [0, 1, 2].map(ahead => {
    const first = new Date(today.getFullYear(), today.getMonth() + ahead)
    return { value: formatDay(first).slice(0, 7), label: `${first.getFullYear()}年${first.getMonth() + 1}月` }
  })
}
const lineLook = ({ lineName, count }: WarnedLine): RowLook => ({
  title: lineName,
  right: countLine('待巡', count, '基'),
})
const detectionLook = ({ lineName, expireCount, overdueCount }: WarnedDetections): RowLook => ({
  title: lineName,
  lines: [countLine('已超期', expireCount, '项'), countLine('即将到期', overdueCount, '项')],
})

/** What is due on the lines of the user's team: patrols by line and then by tower, and detections. */
export function richangyujingCtrl() {
  // `again`: a tap on the month that is shown leads from its towers back to its lines
  const period = monthStrip(undefined, { again: true, remembersTap: true })
  const months = shallowRef(comingMonths())
  function beginMonths() {
    months.value = comingMonths()
    // a month that was chosen before the turn of the month may no longer be among them
    if (!months.value.some(({ value }) => value === context.jc_month)) context.jc_month = months.value[0].value
  }
  beginMonths()
  onNewDay(beginMonths)
  const view = reactive({
    /** The line whose towers are shown; `{}` shows those of all lines. Undefined while the lines are listed. */
    towersOf: undefined as { lineId?: string; lineName?: string } | undefined,
    /** The month that is listed. The strip may show another one, as turning it loads nothing. */
    month: period.yearMonth,
  })
  const takeMonth = () => (view.month = period.yearMonth)
  const towerFilter = listFilter(
    [
      { key: 'towerName', label: '杆塔名称' },
      {
        key: 'type',
        label: '类型',
        items: [
          { value: '1', label: '三跨' },
          { value: '2', label: '隐患' },
        ],
      },
      // the server takes the person under this name
      { key: 'signDistance', label: '人员', offers: loadEmps },
    ],
    {
      search() {
        takeMonth()
        return showTowers({})
      },
    },
  )
  const lineFilter = listFilter([{ key: 'lineName', label: '线路名称' }], {
    search: (): unknown => screen.restart(),
    resetSearches: true,
  })

  /** Loads the lines with patrols that are due, or their towers. */
  function patrols(major: string) {
    const { id: unitid, shudihua } = context.user.office ?? {}
    const params = { startDateStr: `${view.month}-01`, unitid, shudihua }
    if (!view.towersOf) {
      towerFilter.reset()
      const url = major === '2' ? '/xunshi/getBzAllLine2' : '/xunshi/getBzAllLine'
      return serverPage<Warning>(1, { method: 'get', url, params, success: null })
    }
    const { type, ...chosen } = towerFilter.params()
    return warnedTowers(major, {
      ...params,
      ...chosen,
      lineId: view.towersOf.lineId,
      sankuaid: type === '1' ? 1 : undefined,
      yinhuanid: type === '2' ? 1 : undefined,
    })
  }
  const screen = listScreen<Warning>({
    title: '日常预警',
    tabs: {
      items: [...majors, { code: detection, label: '检测' }],
      // a tap on a tab shows its lines, also while the towers of that tab are shown
      tapped() {
        view.towersOf = undefined
        takeMonth()
      },
    },
    pages({ pageNo, tab }) {
      if (tab !== detection) return patrols(tab)
      return serverPage(pageNo, {
        method: 'post',
        url: '/olvuDetectionWarn/findPageByLineMonth',
        params: { month: context.jc_month, ...lineFilter.params() },
        timeout: 15_000,
        success: '0',
        paging: counted(10),
      })
    },
    row(row, tab) {
      if (tab === detection) return detectionLook(row)
      return view.towersOf ? warnedTowerLook(row) : lineLook(row)
    },
    open({ id, lineId = id, lineName }, tab): unknown {
      if (!lineId) return
      if (tab === detection) return goto('jcWarningDetail', { yjLineId: lineId, jc_month: context.jc_month ?? '' })
      return showTowers({ lineId, lineName })
    },
    strip: menuOfBottom_yjCtrl('zhouqi'),
  })
  function showTowers(line: typeof view.towersOf): Promise<void> {
    view.towersOf = line
    return screen.restart()
  }
  const showLines = () => showTowers(undefined)
  const isShown = whetherShown()
  // from the towers the way back leads to the lines; but when a screen above closes all screens, this one may close
  beforeLeaving(() => !view.towersOf || !isShown() || showLines().then(() => false))
  period.onChoice(how => {
    if (how === 'turn') return
    takeMonth()
    return showLines()
  })

  function chooseMonth(month: string) {
    context.jc_month = month
    return screen.restart()
  }
  return { screen, view, period, months, towerFilter, lineFilter, showLines, chooseMonth }
}
