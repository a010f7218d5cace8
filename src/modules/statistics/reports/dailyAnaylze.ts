import { reactive } from 'vue'
import { onLogout } from '@/core/context'
import { getLastDateOfMonth } from '@/core/dates'
import { patrolModel } from '@/domain/menus/patrolMenu'
import { menuOfBottom_tjCtrl } from './menuOfBottom_tj'
import { type CountedTower, towersWithVisits } from './unpatrolled'
import { type Figures, tableOf } from '@/kit/report/figures'
import { openFigures } from '@/kit/report/openFigures'
import { reportScreen } from '@/kit/report/reportScreen'
import { monthSubtitle, statisticsDays, statisticsMonths } from '../periods'
import type { CountRow, ReachedRow } from './assumed'
import { lineOf, nameColumns, reachedColumns } from './reached'
import { arrivalBars, type Figure, tongji, tongjiList, weixunHint } from './shared'

/** What the user looked at last, and finds when he comes back: the `type` of a patrol kind, and teams or lines. */
const last = { type: 2, byTeam: true }
onLogout(() => Object.assign(last, { type: 2, byTeam: true }))

interface DailyRow extends ReachedRow {
  /** Of a team, its id. */
  unitid?: string
  /** Of a line's section, the ids of its office and of the section. */
  jgid?: string
  qdid?: string
}
interface DailyAnswer {
  datas: DailyRow[]
  chartDatas: { unitname?: string[]; gtddl?: Figure[] }
  list: DailyRow[]
}

const kinds = [
  { type: 1, major: 2, label: '专项巡视', teams: 'inspAnsUnitZXDXZList', lines: 'inspAnsZXDXZList' },
  { type: 2, major: 1, label: '专业巡视', teams: 'inspAnsUnitZYDXZList', lines: 'inspAnsZYDXZList' },
]
type Kind = (typeof kinds)[number]
/** The kinds of teams. The `bzType` of each is its place in this list. */
export const teamKinds = ['专业', '属地', '群众']
const timeout = 60_000

/** Patrols without tasks: how many towers were reached in a month, or how many records were made on some days. */
export function dailyAnaylzeCtrl({ item }: { item?: string } = {}) {
  const state = reactive({ byMonth: true, byTeam: last.byTeam, bzType: 0 })
  const months = statisticsMonths()
  const days = statisticsDays({ since: 'today' })
  days.onChoice(how => how !== 'newDay' && screen.load())

  async function ofMonth({ major, label, teams, lines }: Kind): Promise<Figures> {
    const { byTeam, bzType } = state
    const subtitle = monthSubtitle(months)
    const startDateStr = `${months.yearMonth}-01`
    const endDateStr = getLastDateOfMonth(months.yearMonth)
    const { datas, chartDatas, list } = await tongji<DailyAnswer>(
      byTeam ? teams : lines,
      { startDateStr, bzType },
      timeout,
    )

    function gotowxs(row: DailyRow) {
      const ids = byTeam ? { deptId: row.unitid } : { deptId: row.jgid, qdid: row.qdid }
      const params = { major, ...ids, shudihuaType: bzType, startDateStr, endDateStr }
      return openFigures(`${row.unitname ?? lineOf(row) ?? ''}未巡视杆塔`, async () =>
        towersWithVisits(await tongjiList<CountedTower>('xunshiForWeiXun', params, timeout), () => ids.deptId),
      )
    }
    const isComplete = (row: DailyRow) => Number(row.yxsgts) >= Number(row.zgts)
    const taps = { tap: (row: DailyRow) => !isComplete(row) && (() => gotowxs(row)), hint: weixunHint }
    if (!byTeam) return { table: tableOf<DailyRow>(list, [nameColumns.section, ...reachedColumns], taps) }
    return {
      charts: [arrivalBars({ title: `班组${label}分析`, subtitle, names: chartDatas?.unitname }, chartDatas?.gtddl)],
      table: tableOf<DailyRow>(datas, [nameColumns.office, ...reachedColumns], taps),
    }
  }
  async function ofDays({ major }: Kind): Promise<Figures> {
    const countOps = await tongjiList<CountRow>('countOpByDayForBanZu', {
      major,
      intimeStr: days.from,
      outtimeStr: days.to,
    })
    return { table: tableOf<CountRow>(countOps, [nameColumns.office, { label: '巡视记录数', text: row => row.count }]) }
  }
  function setByTeam(byTeam: boolean) {
    state.byTeam = byTeam
    last.byTeam = byTeam
  }

  // where periodic patrols run by task, the tabs do not lead here
  const withMenu = !!item || !patrolModel()?.zhouqiByTask
  const screen = reportScreen({
    title: '日常巡视分析',
    get period() {
      return state.byMonth ? months : days
    },
    views: kinds.map(kind => ({
      label: kind.label,
      tapped() {
        last.type = kind.type
        setByTeam(true)
      },
      load: () => (state.byMonth ? ofMonth(kind) : ofDays(kind)),
    })),
    opensOn: kinds.findIndex(kind => kind.type === last.type),
    choices: () => (state.byMonth ? [state.byTeam ? '按班组' : '按线路', teamKinds[state.bzType]] : []),
    // the screen can be used during a load
    uncovered: true,
    emptiedBy: 'load',
    strip: withMenu && menuOfBottom_tjCtrl(),
  })
  return {
    screen,
    state,
    officeAnalyze() {
      setByTeam(true)
      return screen.load()
    },
    lineAnalyze() {
      setByTeam(false)
      return screen.load()
    },
    chooseType(name: string) {
      state.bzType = teamKinds.indexOf(name)
      return screen.load()
    },
    /** Changes from the report of a month to that of some days, or back. */
    change() {
      state.byMonth = !state.byMonth
      state.bzType = 0
      setByTeam(true)
      return screen.load()
    },
  }
}
