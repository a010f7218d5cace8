import { computed, watch } from 'vue'
import { context } from '@/core/context'
import { http, ok } from '@/core/http'
import { asList } from '@/core/locals'
import { goto } from '@/core/screens'
import { together } from '@/kit/load'
import { type LineLedger, openLineLedger } from '@/domain/menus/lineLedgers'
import { mode } from '../applications/changes'
import { noFigure } from './charts'
import type { Selection } from './mapLineDetail'
import { mapPanel } from './mapPanel'
import { statisticsPeriod } from '@/domain/statistics/period'
import type { LineFigures, ProblemNote } from './records'
import { refused, sharedFigures } from './sharedFigures'

declare module '@/core/context' {
  interface Context {
    /** The line whose figures the user last went into: the lists of patrol rates open on it. */
    xsTjLineId?: string
  }
}

const noNotes = { wts: noFigure as number | typeof noFigure, wtlist: [] as ProblemNote[] }
/** One line: its map, and what is known of its patrols, problems and measurements in a period. */
export function lineTzTjCtrl({ item }: { item?: Selection } = {}) {
  const panel = mapPanel('line', item, () =>
    together([loadTjData(), getXsSumTjLine(), getYhQxData(), getWtjlData(), getJcTjData()]),
  )
  const { subjectId: lineId, figures } = panel
  /** Called when another screen opens from here: remembers the line for the lists of patrol rates, and returns it. */
  function goingInto() {
    context.xsTjLineId = lineId()
    return lineId()
  }
  const period = statisticsPeriod(() => figures.renew(() => Promise.all([getJcTjData(), getYhQxData(), getWtjlData()])))
  const shared = sharedFigures({
    period,
    panel: figures,
    scope: () => ({ lineId: lineId() }),
    patrols: () => ({ tjtype: '2', lineIds: lineId() }), // "2": of lines
    goingInto,
  })
  const { getXsSumTjLine, getYhQxData, getJcTjData } = shared

  const dataMap = figures.ofSubject<LineFigures>({})
  async function loadTjData() {
    const params = { lineId: lineId(), id: lineId(), userId: context.user.id }
    const what = { method: 'get', url: '/dsjTj/lineBaseData', params } as const
    const answer = await figures.ifStillShown(http<LineFigures>(what))
    if (!ok(answer, '0')) return refused(answer)
    if (answer.t) dataMap.value = answer.t
  }
  const facts = computed(() => {
    const { voltageGradeStr, lineLength, towerCount, whTeamName, runDate, startLocation, endLocation } = dataMap.value
    return [
      ['电压等级', voltageGradeStr],
      ['线路长度', lineLength && `${lineLength}km`],
      ['杆塔数量', towerCount && `${towerCount}基`],
      ['运维班组', whTeamName],
      ['投运日期', runDate],
      ['起止', [startLocation, endLocation].filter(Boolean).join(' — ')],
    ] as const
  })
  const wtData = figures.ofSubject(noNotes)
  watch(period.range, () => (wtData.value = noNotes), { flush: 'sync' })
  async function getWtjlData() {
    const isSamePeriod = period.unchangedSince()
    const params = {
      lineId: lineId(),
      userId: context.user.id,
      beginDiscoveryTime: period.range.begin,
      endDiscoveryTime: period.range.end,
      pageSize: 4,
      pageNo: 1,
    }
    const what = { method: 'get', url: '/dsjTzTj/getScribblingsByLineOrTower', params, timeout: 15_000 } as const
    const answer = await figures.ifStillShown(http<{ count: number; list?: ProblemNote[] } | undefined>(what))
    if (!isSamePeriod()) return
    if (!ok(answer, '0')) return refused(answer)
    wtData.value = { wts: answer.t?.count ?? 0, wtlist: asList(answer.t?.list) }
  }

  figures.begin()

  return {
    ...panel,
    dataMap,
    wtData,
    period,
    shared,
    facts,
    gotoTzDetail: () => goto('taiZhangForm', { item_detail: { id: goingInto(), show: mode.view } }),
    /** Opens another ledger of the line. */
    goToPath: (state: LineLedger) => openLineLedger(state, { lineId: goingInto(), lineName: dataMap.value.lineName }),
    gotoNotes() {
      const { begin, end } = period.range
      goto('scribblingsTzList', { xsTjLineId: goingInto(), jcRwBeginCreateDate: begin, jcRwEndCreateDate: end })
    },
  }
}
