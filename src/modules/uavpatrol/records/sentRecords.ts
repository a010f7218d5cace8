/*
 * Builds a list of one user's flight records and the filter that narrows it. The two depend on
 * each other: a search restarts the list, and the list reads the filter's parameters when it
 * fetches pages. The province flag picks the server, the paths, an extra request parameter and the
 * detail screen.
 */
import { context, isProvincial } from '@/core/context'
import { notice } from '@/core/feedback'
import { type Answer, http, type Params, RequestFailed } from '@/core/http'
import { asList } from '@/core/locals'
import { goto } from '@/core/screens'
import { spokenSpan } from '@/kit/dates/format'
import { tourCategory } from '@/domain/flight/assumed'
import { type Condition, listFilter } from '@/kit/filter/listFilter'
import { listScreen, type ListScreen, serverPage } from '@/kit/list'
import type { SentRecord } from '../requests'

const flightTypes = [
  { value: '1', label: '手动飞行' },
  { value: '2', label: '自主飞行' },
]
const planTypes = [
  { value: '2', label: '正常机巡' },
  { value: '3', label: '特殊机巡' },
]

/** The user's flights that the server has. It is asked only while their tab is shown. */
export function sentRecords(province: boolean, shown: () => boolean) {
  const where = (name: string) =>
    province
      ? ({ server: 'cloud', url: `/plantask/app/patrolRecord/${name}` } as const)
      : { url: `/patrolRecord/${name}` }
  const find = async <R>(name: string, params?: Params) =>
    (await http<R[]>({ method: 'get', ...where(name), params })).t

  // Lives as long as one sentRecords call, so separate screens don't share lines.
  let lines: { id: string; lineName: string }[] = []
  const conditions: Condition[] = [
    {
      key: 'lineId',
      labelKey: 'lineName',
      label: '线路',
      title: '线路选择',
      empties: ['towerId', 'towerNo'],
      // Without province, a non-empty answer is reused; an empty one is fetched again next time.
      // With province, each call fetches.
      async offers() {
        if (!province || !lines.length) lines = asList(await find('findLine'))
        return lines.map(line => ({ value: line.id, label: line.lineName }))
      },
    },
    {
      key: 'towerId',
      param: 'opobjid',
      labelKey: 'towerNo',
      label: '杆塔',
      title: '选择杆塔',
      // Towers are looked up by line, so with no line chosen this shows a notice and returns
      // undefined without a request. A missing answer is passed on as it is, not turned into an
      // empty list.
      async offers({ lineId }) {
        if (!lineId) return void notice('请先选择线路！')
        const towers = await find<{ id: string; towerNo: string }>('findTowerByLine', { lineId })
        return towers && asList(towers).map(tower => ({ value: tower.id, label: tower.towerNo }))
      },
    },
    { key: 'uavRecordType', label: '飞行类型', items: flightTypes },
    { key: 'planType', label: '计划类型', items: planTypes },
    { key: 'timeStart', param: 'startDateStr', label: '开始日期', date: {} },
    { key: 'timeEnd', param: 'endDateStr', label: '结束日期', date: {} },
  ]
  // The arrow delays reading list, which is declared below; running a search before that
  // declaration completes would throw.
  const filter = listFilter(conditions, { search: () => list.restart(), resetSearches: true })

  const list: ListScreen<SentRecord> = listScreen({
    title: '巡视记录',
    // A hidden tab, or a province list for a user who isn't provincial, yields no pages and sends
    // no request. Otherwise opuserid is spread after the filter's values, so no condition can
    // override it.
    async pages() {
      if (!shown() || (province && !isProvincial())) return []
      const params = {
        ...filter.params(),
        opuserid: context.user.id,
        ...(province && { tourCategory: tourCategory.rotor }),
      }
      // an answer without a list is a failure: it does not mean that there are no records
      function took({ t }: Answer) {
        if (!t) throw new RequestFailed(where('list').url, 200)
      }
      return serverPage<SentRecord>(1, { method: 'post', ...where('list'), params, success: null, took })
    },
    // Type codes are compared as strings, so a numeric 2 still finds 自主飞行; an unknown code leaves
    // the right side undefined. The tower name is used only when opobjname is null or undefined,
    // not when it is empty.
    row: record => ({
      title: record.opobjname ?? record.towerName,
      right: flightTypes.find(type => type.value === String(record.uavRecordType))?.label,
      lines: [spokenSpan(record.intime, record.outtime)],
    }),
    open: patrolDetailItem =>
      goto(province ? 'provincePatrolFinishDetail' : 'patrolFinishDetail', { patrolDetailItem }),
  })
  return { list, filter }
}
