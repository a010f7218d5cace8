import { context } from '@/core/context'
import { uriText } from '@/core/decodedTwice'
import { notice } from '@/core/feedback'
import { goto } from '@/core/screens'
import {
  acrossConditions,
  crossingList,
  dateConditions,
  deletion,
  gradeCondition,
  mainCrossingList,
  measurementList,
  measurementRow,
  ownTeam,
  resultCondition,
  sameTowerCondition,
  staffConditions,
  teamOf,
} from '@/domain/crossings/lists'
import type { Crossing, MainCrossing, Measurement } from '@/domain/crossings/records'
import { askLines, lineTowers, placeFields, type PlaceSource } from '@/domain/pick/lineTower'
import { type Condition, listFilter } from '@/kit/filter/listFilter'
import { counted, listScreen, serverPage } from '@/kit/list'
import { lineConditions, lineSearch, teamConditions } from '../frame/companyPlaces'
import { acrossLines, crossingDict, getEntry, towersOfLine } from './requests'

type Chosen = Record<string, string>

/** The conditions for grade, line and tower. Each choice opens the next one, and empties none. */
function placeConditions(url: string, towers: PlaceSource<Chosen>['towers']): Condition[] {
  const lines = (voltageGrade: string, { lineNameValue }: Chosen) =>
    askLines({ method: 'get', url, params: { status: 1, voltageGrade, lineName: uriText(lineNameValue) || null } })
  const chain = placeFields<Chosen>({
    source: { lines, towers },
    follows: true,
    grade: gradeCondition,
    line: { key: 'lineId', label: '线路', labelKey: 'lineName' },
    tower: { key: 'towerId', label: '杆塔', labelKey: 'towerNo' },
    keepsBelow: true,
  })
  return [lineSearch, ...chain]
}
const status: Condition = { key: 'jckyStatus', label: '跨越状态', dict: crossingDict('JCGL_KYW_STATUS') }

async function towersWithEntries(lineId: string, { towerNoStr }: Chosen) {
  const which = { towerNo: escape(towerNoStr) || null, proType: 'JCKY' }
  const towers = await lineTowers('/olvuDetectionJcky/getAllTower', which)(lineId)
  return towers.length ? towers : void notice('该线路下没有杆塔或没有台账信息', 1500)
}

export const jcgljiaokuataizhangCtrl = () =>
  listScreen<Crossing>({
    ...crossingList(),
    filter: listFilter(
      [
        ...placeConditions('/olvuDetectionJcky/getAllLine', towersWithEntries),
        { key: 'towerNoStr', label: '杆塔号', encode: 'escape' },
        ...staffConditions('deptId', 'createUserId', '登记人', { optional: true }),
        status,
        sameTowerCondition('isSameTower'),
        ...dateConditions,
      ],
      { resetSearches: true },
    ),
    open: ({ id }) => goto('jckyTaiZhangDetail', { item: id }),
    actions: ({ id }) => [
      { label: '修改', run: () => goto('modifyJckyTaiZhang', { item: id }) },
      deletion({ url: '/olvuDetectionJcky/delete', params: { id } }),
      { label: '检测记录', look: 'main', run: () => goto('jcgljiaokuataizhangRecode', { item: id }) },
    ],
    buttons: () => [{ label: '新增', look: 'main', icon: 'plus', run: () => goto('addJckyTaiZhang') }],
  })

/** The records of one entry, whose id is `item`, or of all. */
export function jcgljiaokuataizhangRecodeCtrl({ item: jckyid }: { item?: string }) {
  const filter = listFilter(
    [
      ...placeConditions('/bas/getAllLine', towersOfLine),
      ...staffConditions('deptId', 'opuserid', '测量人', ownTeam()),
      status,
      { ...resultCondition, optional: true },
      ...dateConditions,
    ],
    { start: teamOf(), resetSearches: true },
  )
  const list = measurementList(conditions => ({ ...conditions, jckyid: jckyid || null }))
  let entry: Crossing | undefined

  /** Puts the entry's place, status and station into the search. */
  async function takeEntry(id: string) {
    entry = await getEntry(id)
    if (!entry) return
    const { jckyStatus = '', voltageGrade = '', lineId = '', lineName = '', towerId = '', towerNo = '' } = entry
    filter.set({
      jckyStatus,
      jckyStatusLabel: entry.jckyStatusName ?? '',
      voltageGrade,
      voltageGradeName: entry.voltageGradeName ?? voltageGrade,
      lineId,
      lineName,
      towerId,
      towerNo,
      ...teamOf(entry.office),
    })
  }

  return listScreen<Measurement>({
    ...list,
    filter,
    async pages(asked) {
      if (jckyid && !entry) await takeEntry(jckyid)
      if (jckyid && !entry) return { refused: '没有找到这条交跨台账' }
      // `takeEntry` may have set other conditions than those in `asked`
      return list.pages({ ...asked, conditions: filter.params() })
    },
    open: ({ id }) => goto('modifyJckyTaiZhangRecode', { item: id, type: '1' }),
    buttons: () => [
      {
        label: '新增',
        look: 'main',
        icon: 'plus',
        run: () => goto('addJckyTaiZhangRecodeNew', { item: jckyid, type: '0' }),
      },
    ],
  })
}

/** The records at one tower, only to be read. */
export const jckyrecordListCtrl = ({ jk_item_detail }: { jk_item_detail?: { towerId: string } }) =>
  listScreen<Measurement>({
    title: '交跨列表',
    pages: ({ pageNo }) =>
      serverPage(pageNo, {
        method: 'post',
        url: '/dsjTzTj/getJCKYDataByTower',
        params: { userId: context.user.id, towerId: jk_item_detail?.towerId },
        timeout: 15_000,
        success: '0',
        paging: counted(15),
      }),
    row: measurementRow,
  })

export const accrossListCtrl = () =>
  listScreen<MainCrossing>({
    ...mainCrossingList(),
    filter: listFilter(
      [
        ...lineConditions({ url: acrossLines, byGrade: true }),
        ...acrossConditions,
        ...teamConditions('detectUserId'),
        sameTowerCondition('isTtsh'),
      ],
      { resetSearches: true },
    ),
    open: item => goto('addAcross', { item, type: '2' }),
    actions: item => [
      { label: '修改', run: () => goto('addAcross', { item }) },
      deletion({ url: '/detect/deleteAcross', params: { id: item.id } }),
    ],
    buttons: () => [{ label: '新增', look: 'main', icon: 'plus', run: () => goto('addAcross') }],
  })
