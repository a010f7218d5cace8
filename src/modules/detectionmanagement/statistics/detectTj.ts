import { http, ok, RequestFailed } from '@/core/http'
import { goto } from '@/core/screens'
import { type KindCode, detectionKinds } from '@/domain/detection/kinds'
import { dialChart, ringChart } from '@/kit/chart/rings'
import { listFilter } from '@/kit/filter/listFilter'
import { listScreen } from '@/kit/list'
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
  const filter = listFilter(resultConditions(detectDates), { start: yearIn(detectDates) })
  /** The conditions by which the charts were counted: the user may have changed the filter since. */
  let searchData: Record<string, string>
  /** Opens the records behind a chart; for crossings, `type` "2" opens their ledger. */
  const gotoList = (code: KindCode, type?: '2') =>
    goto(detectionKinds[code].results.state, { jcTjSearchData: { ...searchData, ...(type && { type }) } })

  return listScreen<ReturnType<typeof cardOf>>({
    title: '检测结果统计',
    filter,
    async pages({ conditions: params }) {
      const chosen = filter.inForce()
      const url = '/olvuDetectionTj/getAllData'
      const answer = await http<AllData | undefined>({ method: 'get', url, params, timeout: 15_000 })
      const { t } = answer
      if (!ok(answer, '1')) tellRefusal(answer)
      // a failure, unlike a refusal, leaves the charts that a pull was to renew
      if (!ok(answer, '1') || !t) throw new RequestFailed(url, 200)
      searchData = chosen
      return (Object.keys(detectionKinds) as KindCode[]).map(code => cardOf(code, t[code]))
    },
    row: ({ name }) => ({ title: name, right: '明细' }),
    open: ({ code }) => gotoList(code),
    actions: ({ code }) => [code === 'JKJC' && { label: '交跨台账', run: () => gotoList(code, '2') }],
  })
}
