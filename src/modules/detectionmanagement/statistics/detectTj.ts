import { computed, shallowReactive } from 'vue'
import { http, ok } from '@/core/http'
import { goto } from '@/core/screens'
import { type KindCode, detectionKinds } from '@/domain/detection/kinds'
import { dialChart, ringChart } from '@/kit/chart/rings'
import { listFilter } from '@/kit/filter/listFilter'
import { detectDates, resultConditions, yearIn } from './conditions'
import { tellRefusal } from './requests'

/** The counts of each kind of detection. Their names stand in the `slices` of the kind. */
type AllData = Partial<Record<KindCode, Partial<Record<string, number | string>>>>

/** The card of one kind: a ring of its `slices` or, where it has none, a dial with the total. */
function cardOf(code: KindCode, counts: AllData[KindCode]) {
  const { name, slices: classes, counted } = detectionKinds[code]
  const slices = classes.map(([key, className, color]) => {
    const value = parseInt(String(counts?.[key])) || 0
    return { name: className, color, value }
  })
  if (!slices.length) {
    const value = counts?.zsl ?? 0
    return { code, name, counted, slices: [{ name: '检测数量', value }], chart: dialChart(value) }
  }
  const total = slices.reduce((sum, slice) => sum + slice.value, 0)
  return { code, name, counted, slices, chart: ringChart(slices, String(total)) }
}

/** How many detections of each kind have passed and failed. */
export function detectTjCtrl() {
  const filter = listFilter(resultConditions(detectDates), { start: yearIn(detectDates), search: () => loadTjData() })
  const state = shallowReactive({
    /** The counts with the conditions of their search. The user may have changed the filter since. */
    counted: undefined as { map: AllData; searchData: Record<string, string>; caption: string } | undefined,
    loading: false,
    failed: false,
  })

  let latestSearch: object
  async function loadTjData() {
    const search = { searchData: filter.inForce(), caption: filter.summary() }
    latestSearch = search
    Object.assign(state, { loading: true, failed: false })
    let hasSucceeded = false
    try {
      const url = '/olvuDetectionTj/getAllData'
      const answer = await http<AllData | undefined>({ method: 'get', url, params: filter.params(), timeout: 15_000 })
      if (search !== latestSearch) return
      hasSucceeded = ok(answer, '1')
      if (!hasSucceeded) tellRefusal(answer)
      else if (answer.t) state.counted = { ...search, map: answer.t }
    } finally {
      if (search === latestSearch) Object.assign(state, { loading: false, failed: !hasSucceeded })
    }
  }
  void loadTjData()

  return {
    filter,
    state,
    loadTjData,
    cards: computed(() => {
      const map = state.counted?.map
      return map ? (Object.keys(detectionKinds) as KindCode[]).map(code => cardOf(code, map[code])) : []
    }),
    /** Opens the records behind a chart; for crossings, `type` "2" opens their ledger. */
    gotoList: (code: KindCode, type?: '2') =>
      goto(detectionKinds[code].results.state, {
        jcTjSearchData: { ...state.counted?.searchData, ...(type && { type }) },
      }),
  }
}
