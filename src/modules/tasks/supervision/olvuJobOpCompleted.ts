/*
 * Lists patrol records by period and conditions, and opens one of them in the `qianDao` screen.
 * The user's scope supplies the first conditions and the values fixed for him; type and status
 * follow. Each page request combines the chosen days with the chosen conditions, and a tapped row
 * goes through `gotoDetail`, which adds the fields passed on to that screen.
 */
import { context } from '@/core/context'
import { showToastTop } from '@/core/feedback'
import { goto } from '@/core/screens'
import { menuOfBottomCtrl } from '@/domain/menus/patrolMenu'
import { scopedConditions, towerRange } from '@/domain/pick/scopedConditions'
import type { PatrolRecord } from '@/domain/visit/requests'
import { spokenTime } from '@/kit/dates/format'
import { keptDays } from '@/kit/dates/keptDays'
import { type Condition, listFilter } from '@/kit/filter/listFilter'
import { dictItems } from '@/kit/form'
import { listScreen, serverPage, whileFull } from '@/kit/list'
import type { Patroller } from './assumed'
import { majorItems } from './warnings'

declare module '@/core/context' {
  interface Context {
    /**
     * The same key is given to `listFilter` as `kept`, so the two have to change together.
     */
    queryParams_xunshiop?: Record<string, string>
  }
}
type CompletedRecord = PatrolRecord & Patroller

const states = [
  { value: '1', label: '巡视中' },
  { value: '2', label: '已完成' },
]

function gotoDetail(record: CompletedRecord) {
  // The record is spread first, so the fields below replace its own of the same name. `ismyflag`
  // is "1" if the record's user is the one logged in.
  const qianDaoTowerParams = {
    ...record,
    opId: record.opid,
    id: record.opobjid,
    towerName: record.opobjname ?? '',
    richang_type: '1',
    fromOthers: String(record.major) === '2' ? '1' : undefined,
    ismyflag: record.opuserid === context.user.id ? '1' : '0',
  }
  // `type`: a record without a status counts as finished there
  goto('qianDao', { qianDaoTowerParams, type: '2' })
}

/** The patrol records of some days that the user's role lets him see. */
export function olvuJobOpCompletedCtrl() {
  const scope = scopedConditions({
    person: 'opuserid',
    line: 'lineIdSelected',
    team: context.user.office ?? {},
    // `void` turns the toast's result into undefined: if the dictionary does not come, the user is
    // told and no grades are returned.
    grades: async () => (await dictItems('VOLTAGE_GRADE')) ?? void showToastTop('电压等级加载失败'),
    tellBy: 'toast',
  })
  const conditions: Condition[] = [
    ...scope.conditions,
    { key: 'major', label: '巡视类型', items: majorItems },
    { key: 'opstatus', label: '状态', items: states },
  ]
  const filter = listFilter(conditions, { kept: 'queryParams_xunshiop', resetSearches: true })
  // some users may see only their team's records, or only their own
  filter.set(scope.fixed)
  const period = keptDays('opjilu')

  return listScreen<CompletedRecord>({
    title: '巡视记录',
    period,
    filter,
    // `towerRange(chosen)` comes last, so what it derives replaces raw conditions of the same
    // name.
    pages: ({ pageNo, conditions: chosen }) =>
      serverPage(pageNo, {
        method: 'get',
        url: '/xunshi/getOlvuJobOpList',
        params: { startDateStr: period.from, endDateStr: period.to, ...chosen, ...towerRange(chosen) },
        success: null,
        paging: whileFull(10),
      }),
    key: record => record.opid,
    // `String` lets codes match as number or text: `major` 2 and "2" both take the second label,
    // anything else the first. A status other than 1 gets the tone "good", and an unknown one has
    // no label. A missing user name is dropped together with its dot.
    row: ({ opobjname, opstatus, major, opusername, intime }) => ({
      title: opobjname,
      right: states.find(state => state.value === String(opstatus))?.label,
      tone: String(opstatus) === '1' ? 'warn' : 'good',
      lines: [
        [opusername, majorItems[String(major) === '2' ? 1 : 0].label].filter(Boolean).join(' · '),
        spokenTime(intime),
      ],
    }),
    open: gotoDetail,
    strip: menuOfBottomCtrl(),
  })
}
