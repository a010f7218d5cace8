/*
 * Builds the paged lists behind the camera patrol figures. An entry of `lists` supplies the path,
 * the filter and the parameters, and `cameraListCtrl` turns it into a screen that loads ten rows
 * at a time. The opener's station or line narrows the requests, and a search adds the chosen
 * conditions. Answers, refusals included, also update `times`.
 */
import { ref } from 'vue'
import { context } from '@/core/context'
import { uriText } from '@/core/decodedTwice'
import { type Answer, ok, type Params } from '@/core/http'
import { askLines, linesInService } from '@/domain/pick/lineTower'
import { figure } from '@/kit/chart/charts'
import { spokenTime } from '@/kit/dates/format'
import { type Condition, listFilter } from '@/kit/filter/listFilter'
import { counted, listScreen, serverPage } from '@/kit/list'
import type { ListedTower } from './assumed'
import { type Figure, type RateRow, rateText } from './rates'

const grade: Condition = {
  key: 'voltageGrade',
  label: '电压等级',
  dict: 'VOLTAGE_GRADE',
  helps: true,
  empties: ['lineId', 'lineIdLabel', 'towerId', 'towerIdLabel'],
}
const lineText: Condition = { key: 'lineText', label: '线路关键字', placeholder: '缩小可选线路', helps: true }
const line: Condition = {
  key: 'lineId',
  label: '线路',
  title: '线路选择',
  empties: ['towerId', 'towerIdLabel'],
  // A keyword of nothing but spaces sends no `lineName`. The devices list has no keyword
  // condition, so there the default applies.
  offers({ voltageGrade, lineText = '' }) {
    const params = {
      voltageGrade,
      userId: context.user.id,
      lineName: lineText.trim() ? uriText(lineText) : undefined,
    }
    return askLines({ method: 'get', url: '/olvuDetectionJcky/getAllLine', params })
  },
}
const tower: Condition = {
  key: 'towerId',
  label: '杆塔',
  placeholder: '点击选择',
  when: ({ lineId }) => !!lineId,
  offers: ({ lineId }) => linesInService.towers(lineId),
}

interface CameraList {
  title: string
  path: string
  conditions?: Condition[]
  /** The parameters of a search. */
  searchParams?: (conditions: Params) => Params
  /** For a list where status "1" is not the only sign of success: whether the server has given the first page. */
  gaveFirstPage?: (answer: Answer, rows: unknown[]) => boolean
}
const lists = {
  lines: {
    title: '微拍线路巡视率',
    path: 'getWeiPaiXunshiStatisticsByLine',
    conditions: [grade, lineText, line],
    searchParams: chosen => ({ ...chosen, lineId: chosen.lineId || undefined }),
    // A first page with rows counts as given even with status "0"; without rows, status "1" is
    // needed, and the list is then just empty.
    gaveFirstPage: (answer, rows) => rows.length > 0 || ok(answer, '1'),
  },
  devices: {
    title: '微拍设备',
    path: 'getWeiPaiDeviceDetail',
    conditions: [{ key: 'inputSearch', label: '关键字' }, grade, line, tower],
    searchParams: chosen => ({ ...chosen, towerNo: chosen.towerId ? undefined : '' }),
  },
  patrolled: { title: '微拍已巡视', path: 'getWeiPaiYiXunDetail' },
  unpatrolled: { title: '微拍未巡视', path: 'getWeiPaiWeiXunDetail' },
} satisfies Record<string, CameraList>
export interface CameraListParams {
  list: keyof typeof lists
  /** The station or the line whose cameras are listed. Without it all are. */
  item?: Pick<RateRow, 'officeId' | 'lineId'>
}

/** The lists behind the figures of the camera patrol. */
export function cameraListCtrl({ list, item }: CameraListParams) {
  // The annotation widens the entry, so that members which some lists lack can be read as
  // undefined.
  const { title, path, conditions, searchParams, gaveFirstPage }: CameraList = lists[list]
  /** How often each camera's pictures are to be looked at in a cycle. */
  const times = ref<Figure>()
  // Set by the filter's `search` callback, which has to run before the page is asked for, since
  // `paramsOf` reads it then.
  let hasSearched = false
  function showTimes(answer: Answer & Partial<Record<'params' | 'xunshiTimes', Figure>>) {
    // An answer without a number keeps the last one known: after "3", an answer lacking it leaves
    // 3.
    times.value = figure(list === 'devices' ? answer.xunshiTimes : answer.params) ?? times.value
  }
  // Lists without `searchParams` send the opener's station and line. The others send the station
  // alone until the first search, then the station with the conditions.
  function paramsOf(chosen: Params): Params {
    const { officeId, lineId } = item ?? {}
    if (!searchParams) return { officeId, lineId }
    return hasSearched ? { officeId, ...searchParams(chosen) } : { officeId }
  }
  // Only page 1 can be judged by `gaveFirstPage`; from page 2 on, status "1" is required.
  const page = (pageNo: number, chosen: Params) =>
    serverPage<ListedTower & RateRow>(pageNo, {
      method: 'get',
      url: `/trans/${path}`,
      params: paramsOf(chosen),
      timeout: 20_000,
      success: (pageNo === 1 && gaveFirstPage) || '1',
      paging: counted(10),
      // a refusal names the number of times too
      took: showTimes,
      refused: showTimes,
    })
  const screen = listScreen<ListedTower & RateRow>({
    title,
    filter: conditions && listFilter(conditions, { resetSearches: true, search: () => (hasSearched = true) }),
    pages: ({ pageNo, conditions: chosen }) => page(pageNo, chosen),
    row: row =>
      list === 'lines'
        ? { title: row.lineName, right: rateText(row.xunshiRate) }
        : { title: row.towerName, lines: [row.deviceName, spokenTime(row.xunshiTime)] },
  })
  return { screen, times }
}
