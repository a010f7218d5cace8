import { reactive } from 'vue'
import { context } from '@/core/context'
import { httpBare } from '@/core/http'
import { asList } from '@/core/locals'
import { goto } from '@/core/screens'
import { mapLineDetail, type Selection } from './mapLineDetail'
import { panelFigures } from './panelFigures'
import { panelSheet } from './panelSheet'
import { statisticsPeriod } from '@/domain/statistics/period'
import type { StationFigures } from './records'
import { sharedFigures } from './sharedFigures'

/** One maintenance station: its place on the map, its posts, and its patrols, problems and measurements in a period. */
export function deptTzTjCtrl({ item: given }: { item?: Selection } = {}) {
  const item = reactive<Selection>({ type: 'office', ...given })
  const officeId = () => item.officeIds ?? ''
  const figures = panelFigures(officeId, () =>
    Promise.all([loadTjData(), getJcTjData(), getXsSumTjLine(), getYhQxData()]),
  )
  const period = statisticsPeriod(() => Promise.all([getJcTjData(), getYhQxData()]))
  const shared = sharedFigures({
    period,
    panel: figures,
    scope: () => ({ officeId: officeId() }),
    patrols: () => ({ tjtype: '7', officeId: officeId() }),
    without: { xunshiRate: '0%', yearxssum: '0' },
  })
  const { getXsSumTjLine, getYhQxData, getJcTjData } = shared

  const dataMap = figures.part<StationFigures>({})
  async function loadTjData() {
    const params = { officeId: officeId(), userId: context.user.id }
    const what = { method: 'get', url: '/dsjTzTj/getTztjYjzInfo', params } as const
    const answer = await figures.current(httpBare<{ list?: StationFigures[] } | undefined>(what))
    const [first] = asList(answer?.list)
    if (first) dataMap.value = first
  }

  void figures.reload()
  const detail = mapLineDetail(item, figures.reload)

  return {
    item,
    detail,
    figures,
    sheet: panelSheet(detail.map),
    dataMap,
    period,
    shared,
    /** Opens the station's lines, towers or staff. */
    gotoList: (state: 'lineList' | 'towerTzList' | 'userTzList') => goto(state, { tjdeptId: officeId() }),
  }
}
