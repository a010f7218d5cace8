import { computed, reactive, ref, shallowRef } from 'vue'
import { context } from '@/core/context'
import { http, type Params } from '@/core/http'
import { checkIsBanZuManager, storedRoles } from '@/core/roles'
import { whenOutdated } from '@/core/renewal'
import { together } from '@/kit/load/together'
import { charts, completionRing, type Figures, type Role, stackedBars, type Today } from './statsPanelCharts'

declare module '@/core/context' {
  interface Context {
    /** Whose statistics the home shows: "yjbzz" the department's, "yjbzcy" the user's own. */
    statsPanelRole?: string
    /** "1" while the panel is collapsed. */
    statsPanelFlag?: string
  }
}

const twoDigits = (value: number) => String(value).padStart(2, '0')
/** The numbers from 1 to `count`, the chosen one before the others. */
const chosenFirst = (count: number, chosen: number) => [
  chosen,
  ...Array.from({ length: count }, (_, index) => index + 1).filter(id => id !== chosen),
]
export const monthChoices = (year: number, chosen: number) =>
  chosenFirst(12, chosen).map(id => ({ id, name: `${year}-${twoDigits(id)}`, checked: String(id === chosen) }))
/** `checked` marks no quarter: the chosen one is the first. */
export const quarterChoices = (year: number, chosen: number) =>
  chosenFirst(4, chosen).map(id => ({ id, name: `${year}年第${id}季度`, checked: 'false' }))

/** What the panel stands on when it is new: the month, quarter and year of `now`, and what else can be chosen. */
function periodsAt(now: Date) {
  const [checkYear, checkMonth] = [now.getFullYear(), now.getMonth() + 1]
  const currQuarter = Math.ceil(checkMonth / 3)
  return {
    checkYear,
    checkMonth,
    currQuarter,
    yearList: Array.from({ length: 10 }, (_, at) => ({ id: checkYear - at, name: checkYear - at })),
    monthList: monthChoices(checkYear, checkMonth),
    jdList: quarterChoices(checkYear, currQuarter),
  }
}

export function statsPanelCtrl() {
  let today = periodsAt(new Date())
  const roleOfUser = storedRoles().find(({ enname }) => enname in charts)?.enname
  const usualRole = checkIsBanZuManager() ? 'yjbzz' : 'yjbzcy'
  context.statsPanelRole = roleOfUser ?? usualRole
  const role = context.statsPanelRole as Role
  const isDepartment = role === 'yjbzz'

  const panel = reactive({
    /** 1 by month, 2 by quarter, 3 by year. */
    chooseType: 1,
    ...today,
  })
  const figures = shallowRef<Figures>()
  const summary = shallowRef<Today>()
  const failed = ref(false)

  let latestLoad = 0
  /** Repeats the last load, with the period that the panel stands on by then. */
  let loadAgain = () => loadPeriod()
  /** Loads the figures of a period. An answer that arrives after the user has chosen another period is dropped. */
  async function load(url: string, params: () => Params): Promise<void> {
    loadAgain = () => load(url, params)
    const thisLoad = ++latestLoad
    failed.value = false
    try {
      const owner = isDepartment ? { deptId: context.user.deptId } : { opuserId: context.user.id }
      const answer = await http<Figures>({
        method: 'post',
        url,
        params: { year: panel.checkYear, ...params(), ...owner },
      })
      if (thisLoad === latestLoad) figures.value = answer.t ?? {}
    } catch (failure) {
      if (thisLoad === latestLoad) failed.value = true
      throw failure
    }
  }
  const loadPeriod = () =>
    load(isDepartment ? '/deptPatrolTJ/deptMonthTJIndex' : '/deptPatrolTJ/deptUserTJIndex', () => {
      const { currQuarter, chooseType: type, checkMonth: month } = panel
      return { currQuarter, type, month }
    })
  const loadYear = (type: number) =>
    isDepartment
      ? load('/deptPatrolTJ/deptYearTJIndex', () => ({ type }))
      : load('/deptPatrolTJ/deptUserYearTJIndex', () => ({ type, currQuarter: panel.currQuarter }))
  async function loadTotalTjData() {
    const params = { year: panel.checkYear, opuserId: context.user.id }
    summary.value = (await http<Today>({ method: 'post', url: '/deptPatrolTJ/deptUserTotayTJIndex', params })).t ?? {}
  }

  const nameQuarters = () => (panel.jdList = quarterChoices(panel.checkYear, panel.currQuarter))
  /** The user chooses figures by month (1), quarter (2) or year (3). */
  function choseSelect(type: number) {
    panel.chooseType = type
    if (type === 2) nameQuarters()
    return type === 3 ? loadYear(3) : loadPeriod()
  }
  function changeYearSelect({ year }: { year?: number }) {
    panel.checkYear = year || today.checkYear
    panel.monthList = monthChoices(panel.checkYear, panel.checkMonth)
    return isDepartment && panel.chooseType === 1 ? loadPeriod() : loadYear(panel.chooseType)
  }
  function changeMonthSelect({ month }: { month?: number }) {
    if (month) panel.checkMonth = month
    else if (panel.checkYear !== today.checkYear) panel.checkMonth = 1
    panel.monthList = monthChoices(panel.checkYear, panel.checkMonth)
    return loadPeriod()
  }
  function changeJdSelect({ jdNum }: { jdNum: number }) {
    panel.currQuarter = jdNum
    nameQuarters()
    return loadPeriod()
  }
  /** "1" collapses the panel, anything else opens it with new figures. */
  async function hideShowFunc(flag: string) {
    context.statsPanelFlag = flag
    if (flag !== '1') await loadAll()
  }
  const loadAll = () => together([loadAgain(), !isDepartment && loadTotalTjData()])
  /** In a new month, a panel that was left on the current month, quarter or year goes on to the new one. */
  function followCalendar() {
    const now = periodsAt(new Date())
    if (now.checkMonth === today.checkMonth) return
    const chosen = (['checkMonth', 'currQuarter', 'checkYear'] as const)[panel.chooseType - 1]
    const isCurrent = panel.checkYear === today.checkYear && panel[chosen] === today[chosen]
    Object.assign(panel, isCurrent ? now : { yearList: now.yearList })
    today = now
  }
  /** The user may have patrolled a tower meanwhile, or a new day has begun. */
  function renew() {
    followCalendar()
    if (context.statsPanelFlag !== '1') return loadAll()
  }
  whenOutdated(renew)
  // at first a team's leader has the panel open, a lineman has it closed
  const initial = isDepartment ? '0' : '1'
  void hideShowFunc(context.statsPanelFlag ?? initial)

  /** What a tooltip shows before the name of a bar: "2026-12-" before a day, "2026-" before a month. */
  const datePrefix = () =>
    panel.chooseType === 1 ? `${panel.checkYear}-${twoDigits(panel.checkMonth)}-` : `${panel.checkYear}-`
  const barCharts = computed(
    () =>
      figures.value &&
      charts[role].map(bars => ({
        title: bars.title,
        empty: !bars.series.some(({ member }) => figures.value![member]?.some(Number)),
        option: stackedBars(figures.value!, bars, datePrefix()),
      })),
  )
  const ring = computed(() => summary.value && completionRing(summary.value))
  return {
    panel,
    isDepartment,
    summary,
    failed,
    barCharts,
    chartCount: charts[role].length,
    ring,
    choseSelect,
    changeYearSelect,
    changeMonthSelect,
    changeJdSelect,
    hideShowFunc,
    renew,
  }
}
