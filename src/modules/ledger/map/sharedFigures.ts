import { reactive, watch } from 'vue'
import { alert, choose } from '@/core/feedback'
import { context } from '@/core/context'
import { http, httpBare, ok, type Params, tellRefused } from '@/core/http'
import { refusalOr } from '@/core/refusals'
import { asList } from '@/core/locals'
import { goto } from '@/core/screens'
import { noFigure } from './charts'
import type { PanelFigures } from './panelFigures'
import type { Period } from '@/domain/statistics/period'

export const refused = (answer: unknown) => tellRefused(() => alert('提示', refusalOr(answer)))

/** A patrol rate: the member of the answer that holds it, and the conditions by which its towers are listed. */
interface Rate {
  key: 'gtddl' | 'uavddl' | 'rxddl' | 'zyxsl' | 'zxxsl'
  label: string
  major?: string
  machineFlag?: string
}
export const rates: Rate[] = [
  { key: 'gtddl', label: '杆塔到位率' },
  { key: 'uavddl', label: '机巡到位率', machineFlag: '1' },
  { key: 'rxddl', label: '人巡到位率', machineFlag: '0' },
  { key: 'zyxsl', label: '专业巡视率', major: '1' },
  { key: 'zxxsl', label: '专项巡视率', major: '2' },
]
const noRates = { gtddl: noFigure, uavddl: noFigure, rxddl: noFigure, zyxsl: noFigure, zxxsl: noFigure }
/** A station also has the rate of its patrols by camera, and the number of its patrols in the year. */
type Patrols = Record<keyof typeof noRates, string> & { xunshiRate?: string; yearxssum?: string }
const unknownOfStation = { xunshiRate: noFigure, yearxssum: noFigure }
/** A rate that the server has left out counts as 0%. */
const percent = (rate?: string) => `${parseFloat(rate ?? '') || 0}%`

interface Closure {
  /** How many are not closed. */
  wbhsum: number | string
  /** How many there are in all. */
  allsum: number | string
  /** The share that is closed, in percent. */
  ybhv: number | typeof noFigure
}
const unknownClosure: Closure = { wbhsum: noFigure, allsum: noFigure, ybhv: noFigure }
const nothingFound: Closure = { wbhsum: 0, allsum: 0, ybhv: 0 }
type Measured = Record<'jcrwwcl' | 'jchgl' | 'jcSumNum', number | typeof noFigure>
const unmeasured: Measured = { jcrwwcl: noFigure, jchgl: noFigure, jcSumNum: noFigure }

interface Subject {
  period: Period
  panel: PanelFigures
  /** The line or the station, as the requests name it. */
  scope: () => { lineId?: string; officeId?: string }
  /** What the patrol statistics are asked with. */
  patrols: () => Params
  /** The patrol figures that only a station has, as they stand where the server has counted none. */
  ofStation?: Pick<Patrols, 'xunshiRate' | 'yearxssum'>
  /** Told when the user opens what lies behind a figure. */
  goingInto?: () => unknown
}
/** The figures that the panels of a line and of a station have in common. */
export function sharedFigures({ period, panel, scope, patrols, ofStation, goingInto }: Subject) {
  const { ifStillShown, ofSubject } = panel
  const { range } = period
  const figures = reactive({
    xsData: ofSubject<Patrols>({ ...noRates, ...(ofStation && unknownOfStation) }),
    yhData: ofSubject(unknownClosure),
    qxData: ofSubject(unknownClosure),
    jcData: ofSubject(unmeasured),
  })
  // the figures of the earlier period go at once: the new ones may not come
  const ofPeriod = { yhData: unknownClosure, qxData: unknownClosure, jcData: unmeasured }
  watch(range, () => Object.assign(figures, ofPeriod), { flush: 'sync' })

  async function getXsSumTjLine() {
    const what = { method: 'get', url: '/trans/getXsSumTj', params: patrols(), timeout: 15_000 } as const
    const answer = await ifStillShown(httpBare<{ list?: Partial<Patrols>[] } | undefined>(what))
    const first = asList(answer?.list)[0]
    const xsData: Patrols = { ...noRates, ...(first ?? ofStation) }
    for (const { key } of rates) xsData[key] = percent(xsData[key])
    xsData.xunshiRate = ofStation && percent(xsData.xunshiRate)
    figures.xsData = xsData
  }
  async function getYhQxData() {
    const isSamePeriod = period.unchangedSince()
    const params = { ...scope(), userId: context.user.id, startDate: range.begin, endDate: range.end }
    const what = { method: 'get', url: '/dsjTj/yhQxData', params, timeout: 15_000 } as const
    const answer = await ifStillShown(http<{ qxYhData?: (Closure & { type: string | number })[] }>(what))
    if (!isSamePeriod()) return
    if (!ok(answer, '0')) return refused(answer)
    Object.assign(figures, { yhData: nothingFound, qxData: nothingFound })
    for (const { type, ...closure } of asList(answer.t?.qxYhData)) {
      figures[String(type) === '1' ? 'yhData' : 'qxData'] = { ...closure, ybhv: Number(closure.ybhv) || 0 }
    }
  }
  async function getJcTjData() {
    const isSamePeriod = period.unchangedSince()
    const params = { ...scope(), userId: context.user.id, beginDetectDate: range.begin, endDetectDate: range.end }
    const what = { method: 'get', url: '/olvuDetectionTj/getAllSumData', params, timeout: 25_000 } as const
    const answer = await ifStillShown(http<Partial<Record<keyof Measured, string | number>> | undefined>(what))
    if (!isSamePeriod()) return
    if (!ok(answer, '0')) return refused(answer)
    const { jcrwwcl = 0, jchgl = 0, jcSumNum = 0 } = answer.t ?? {}
    figures.jcData = { jcrwwcl: +jcrwwcl || 0, jchgl: +jchgl || 0, jcSumNum: +jcSumNum || 0 }
  }

  return {
    figures,
    getXsSumTjLine,
    getYhQxData,
    getJcTjData,
    /** Opens the hazards (1) or the defects (2) of the period. */
    gotoYhQx(type: 1 | 2) {
      goingInto?.()
      goto('dangerRecordListYJ', {
        dangerRecord_search: { type, ...scope(), startDate: range.begin, endDate: range.end },
      })
    },
    /** Opens the towers that the patrols of a rate have reached, or the others: the user says which. */
    async xsQueryTowerDetail({ label, major, machineFlag }: Rate) {
      const index = await choose(label, [{ text: '已巡视杆塔' }, { text: '未巡视杆塔' }])
      if (index === undefined) return
      goingInto?.()
      const item = scope()
      goto('xsTowerDetail', {
        item,
        type: index === 0 ? 1 : 2,
        deptId: item.officeId,
        lineId: item.lineId,
        major,
        machineFlag,
      })
    },
  }
}
export type SharedFigures = ReturnType<typeof sharedFigures>
