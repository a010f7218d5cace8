import { computed } from 'vue'
import { context } from '@/core/context'
import { httpBare } from '@/core/http'
import { asList } from '@/core/locals'
import { goto } from '@/core/screens'
import { together } from '@/kit/load'
import type { Selection } from './mapLineDetail'
import { mapPanel } from './mapPanel'
import { statisticsPeriod } from '@/domain/statistics/period'
import type { StationFigures } from './records'
import { sharedFigures } from './sharedFigures'

/** One maintenance station: its place on the map, its posts, and its patrols, problems and measurements in a period. */
export function deptTzTjCtrl({ item }: { item?: Selection } = {}) {
  const panel = mapPanel('office', item, () => together([loadTjData(), getJcTjData(), getXsSumTjLine(), getYhQxData()]))
  const { subjectId: officeId, figures } = panel
  const period = statisticsPeriod(() => figures.renew(() => Promise.all([getJcTjData(), getYhQxData()])))
  const shared = sharedFigures({
    period,
    panel: figures,
    scope: () => ({ officeId: officeId() }),
    patrols: () => ({ tjtype: '7', officeId: officeId() }), // "7": of a station
    ofStation: { xunshiRate: '0%', yearxssum: '0' },
  })
  const { getXsSumTjLine, getYhQxData, getJcTjData } = shared

  const dataMap = figures.ofSubject<StationFigures>({})
  async function loadTjData() {
    const params = { officeId: officeId(), userId: context.user.id }
    const what = { method: 'get', url: '/dsjTzTj/getTztjYjzInfo', params } as const
    const answer = await figures.ifStillShown(httpBare<{ list?: StationFigures[] } | undefined>(what))
    const [first] = asList(answer?.list)
    if (first) dataMap.value = first
  }

  figures.begin()

  return {
    ...panel,
    dataMap,
    period,
    shared,
    /** What the panel is about; not every server names the station beside its figures. */
    subject: computed(() => dataMap.value.officeName || (Object.keys(dataMap.value).length ? '运检站' : undefined)),
    /** What the station has. Each link also says how many, if the server does. */
    links: computed(() => {
      const { linecou, towercou, usercou } = dataMap.value
      const links = [
        ['线路', linecou, 'lineList'],
        ['杆塔', towercou, 'towerTzList'],
        ['人员', usercou, 'userTzList'],
        ['巡视记录', shared.figures.xsData.yearxssum, 'xsTzList'],
      ] as const
      return links.map(([name, count, state]) => [`${name} ${count ?? ''}`.trim(), state] as const)
    }),
    /** Opens the station's lines, towers, staff or patrols. */
    gotoList: (state: 'lineList' | 'towerTzList' | 'userTzList' | 'xsTzList') => goto(state, { tjdeptId: officeId() }),
  }
}
