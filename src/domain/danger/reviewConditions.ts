import type { DictItem } from '@/core/dicts'
import { type Params } from '@/core/http'
import { asList } from '@/core/locals'
import type { Condition } from '@/kit/filter/listFilter'
import { unrefused } from '@/kit/load'
import { gradeDict } from './grades'

async function ask(method: 'get' | 'post', url: string, params: Params, id = 'id', name = 'name') {
  const rows = await unrefused<Record<string, string>[]>({ method, url, params, timeout: 15_000 })
  return asList(rows).map((row): DictItem => ({ value: row[id], label: row[name] }))
}
export const teams = () => ask('post', '/user/getOfficeByPId', {})
/** The states of a workflow, as choices. */
export const stateItems = (url: string, params: Params = {}) => ask('get', url, params, 'value', 'label')
/** Line and tower, of the unit that the condition `unit` names. */
export const placeConditions = (unit: string): Condition[] => [
  {
    key: 'recordLine',
    label: '线路',
    empties: ['recordTower', 'recordTowerLabel'],
    offers: form => ask('get', '/danger/getLineByOffice', { deptId: form[unit] }, 'id', 'lineName'),
  },
  {
    key: 'recordTower',
    label: '杆塔',
    offers: form =>
      ask('get', '/xunshi/getTowerByLine', { lineId: form.recordLine, unitid: form[unit] }, 'id', 'towerName'),
  },
]

interface Options {
  /** Where the workflow's states are asked for. */
  states: readonly [url: string, params: Params]
  /** The condition that searches by such a state. */
  state: string
  /** The type by which the records are graded; without it they are by severity. */
  dangerRecordType?: number
  more?: readonly Condition[]
}
/** What reviewers search their records by. */
export const reviewConditions = ({
  states: [url, params],
  state,
  dangerRecordType,
  more = [],
}: Options): Condition[] => [
  { key: 'deptId', label: '上报班组', offers: teams },
  { key: 'officeId', label: '运维班组', offers: teams },
  ...placeConditions('officeId'),
  { key: 'dangerRange', label: '风险等级', dict: gradeDict({ dangerRecordType }) },
  { key: state, label: '风险状态', offers: () => stateItems(url, params) },
  ...more,
  { key: 'firstDateStr', label: '时间', date: {}, optional: true },
  { key: 'endDateStr', label: '至', date: {}, optional: true },
]
