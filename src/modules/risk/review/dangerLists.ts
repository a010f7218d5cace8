import { context, isProvincial } from '@/core/context'
import type { Params } from '@/core/http'
import { goto } from '@/core/screens'
import { type DangerList, dangerListCtrl, type DangerListParams } from './dangerList'
import type { DangerRecord } from '@/domain/danger/dangerRecord'
import { isUsual } from '@/domain/danger/edition'

// The review has two generations: screens of the upgraded one open with a record's id, those of the first with a row.
// A `dangerRecordType` is 0 for risks, 1 for hazards, 2 for defects. From a list with `tie` a record goes as soon as it
// has been reviewed, and the review goes on to the next row.

const byId = (type?: string) => (row: DangerRecord) => goto('defectsUpgradesShenHeDetail', { item: row.id, type })
const byRow = (state: 'shenhe' | 'defectsShenHeDetail', type?: string) => (row: DangerRecord) =>
  goto(state, { item: row, type })

const upgraded = (params: Params) => () => ({ url: '/dangerUpgrades/defectsTodoList', params: { ...params, type: 0 } })
const first = (params: Params) => () => ({
  url: '/user/todoList',
  params: { ...params, firstNode: context.firstNode ?? '', onFinish: '1' },
})
const reported = { yjshType: '1', doListType: '1' }
const reviewed = { yjshType: '2', doListType: '7' }
const toDoTab = { title: '待办', toHome: true }

export const dangerLists = {
  daiBanForDangerUpgrades: {
    ...toDoTab,
    ask: upgraded({ dangerRecordType: 0 }),
    open: byId(),
    tie: true,
    toDo: ['upgraded', 'dangerNum'],
  },
  daiBanForDangerUpgrades2: {
    ...toDoTab,
    ask: upgraded({ dangerRecordType: 1 }),
    open: byId(),
    tie: true,
    toDo: ['upgraded', 'dangerNum2'],
  },
  daiBanForDangerUpgrades3: {
    ...toDoTab,
    ask: upgraded({ dangerRecordType: 2, dangerSources: 2 }),
    open: byId(),
    tie: true,
    toDo: ['upgraded', 'dangerNum3'],
  },
  daiBanForDanger: {
    ...toDoTab,
    ask: first(reported),
    open: byRow('shenhe'),
    tie: true,
    toDo: ['first', 'dangerNum'],
    bySeverity: true,
  },
  daiBanForDanger2: {
    ...toDoTab,
    ask: first({ ...reviewed, dangerRecordType: 1 }),
    open: byRow('defectsShenHeDetail', '1'),
    tie: true,
    toDo: ['first', 'dangerNum2'],
  },
  daiBanForDanger3: {
    ...toDoTab,
    ask: first({ ...reviewed, dangerRecordType: 2, dangerSources: 2 }),
    open: byRow('defectsShenHeDetail', '2'),
    tie: true,
    toDo: ['first', 'dangerNum3'],
    bySeverity: true,
  },

  defectsUpgradesReportList: {
    title: '风险审核',
    ask: upgraded({ dangerRecordType: 0 }),
    open: byId(),
    tie: true,
    batch: 'batchShenheUpgrades',
  },
  defectsReportList: {
    title: '风险审核',
    ask: first({ ...reported, pageSize: 10, pageNo: 1 }),
    open: byRow('shenhe'),
    tie: true,
    batch: 'batchShenhe',
  },
  /** What the user's team has to repair. */
  recordTask: {
    title: '缺陷任务',
    ask: () => ({
      url: '/dangerUpgrades/defectsTaskList',
      params: { dangerRecordType: 2, checkObj: context.user.office?.id },
    }),
    open: byId('2'),
    tie: true,
    toHome: true,
  },

  // the lists below have no `tie`: a record stays in them when it has been reviewed
  defectsList: {
    ask: ({ all, params, type = '5' }) => ({
      url: all ? '/user/recordListForAll' : '/user/todoList',
      params: { ...params, pageSize: 6, pageNo: 1, doListType: type },
    }),
    open: byRow('defectsShenHeDetail'),
  },
  defectsUpgradesList: {
    ask: ({ towerId }) => ({ url: '/dangerUpgrades/historyDangerList', params: { recordTower: towerId } }),
    open: byId(),
  },
  /** The hazards that the user looks after. */
  myDefectsList: {
    title: '我的隐患点',
    ask: () => ({
      ...(isProvincial()
        ? { url: '/defect/app/myDefectsList', cloud: true, timeout: 5000 }
        : { url: '/danger/myDefectsList', timeout: 15_000 }),
      params: { equipmentUser: context.user.id, yjshType: '1' },
    }),
    open: row => goto(isUsual() ? 'defectsShenHeDetail' : 'defectsShenHeDetailYJ', { item: row }),
  },
} satisfies Record<string, DangerList>
export type DangerListName = keyof typeof dangerLists
export const dangerListsCtrl = ({ list, ...opening }: DangerListParams & { list: DangerListName }) =>
  dangerListCtrl(dangerLists[list], list, opening)
