import { goto } from '@/core/screens'
import {
  acrossConditions,
  crossingList,
  dateConditions,
  gradeCondition,
  mainCrossingList,
  measurementList,
  ownTeam,
  resultCondition,
  sameTowerCondition,
  staffConditions,
  teamOf,
} from '@/domain/crossings/lists'
import type { Crossing } from '@/domain/crossings/records'
import { linesInService, placeFields } from '@/domain/pick/lineTower'
import { type Condition, listFilter } from '@/kit/filter/listFilter'
import { listScreen } from '@/kit/list'

/** What a list is about: a line, perhaps one of its towers. */
interface OnLine {
  item?: Pick<Crossing, 'lineId' | 'lineName' | 'towerId' | 'towerNo'>
  type?: 'JCKY' | 'SK'
}

/** Where the crossings lie. On the ledger of one line only the tower is left to choose. */
function placeConditions(line?: string): Condition[] {
  const when = () => !line
  return placeFields<Record<string, string>>({
    source: linesInService,
    follows: true,
    grade: { ...gradeCondition, when },
    line: { key: 'lineId', label: '线路', labelKey: 'lineName', when },
    tower: { key: 'towerId', label: '杆塔', labelKey: 'towerNo' },
    lineId: line,
  }).map(condition => ({ ...condition, withoutAll: true })) // the reset clears them: no row "全部" is needed
}
const status: Condition = { key: 'jckyStatus', label: '跨越状态', dict: 'JCGL_KYW_STATUS' }

export const dsjJcglJiaokuaTaizhangCtrl = ({ item: { lineId, towerId, towerNo = '本塔' } = {} }: OnLine) =>
  listScreen({
    ...crossingList(conditions => ({ ...conditions, lineId: lineId || conditions.lineId })),
    filter: listFilter(
      [
        ...placeConditions(lineId),
        // the first search is for all teams
        ...staffConditions('deptId', 'createUserId', '登记人', ownTeam()),
        status,
        sameTowerCondition('isSameTower'),
        ...dateConditions,
      ],
      { start: towerId ? { towerId, towerNo } : undefined, resetSearches: true },
    ),
    open: item => goto('dsjJcglJiaokuaTaizhangRecode', { item }),
  })

export const dsjJcglJiaokuaTaizhangRecodeCtrl = ({ item }: { item: Pick<Crossing, 'id' | 'office'> }) =>
  listScreen({
    // `jckyid` names the crossing, and with it the line and the tower
    ...measurementList(conditions => ({ ...conditions, jckyid: item.id, towerId: '', voltageGrade: '', lineId: '' })),
    filter: listFilter(
      [...staffConditions('deptId', 'opuserid', '测量人', ownTeam()), status, resultCondition, ...dateConditions],
      { start: teamOf(item.office), resetSearches: true },
    ),
  })

export const dsjAccrossListCtrl = ({ item: { lineId } = {} }: OnLine) =>
  listScreen({
    ...mainCrossingList(conditions => ({ ...conditions, lineId })),
    filter: listFilter([
      { key: 'voltageGrade', label: '电压等级', dict: 'VOLTAGE_GRADE', when: () => !lineId },
      ...acrossConditions,
      ...staffConditions('officeId', 'detectUserId', '检测人'),
      sameTowerCondition('isTtsh'),
    ]),
  })
