import type { DictItem } from '@/core/helpers'
import { http, type Params } from '@/core/http'
import { asList } from '@/core/locals'
import type { Condition } from '@/kit/filter/listFilter'
import { gradeScheme } from './grades'

async function ask(method: 'get' | 'post', url: string, params: Params, id = 'id', name = 'name') {
  const { t } = await http<Record<string, string>[]>({ method, url, params, timeout: 15_000 })
  return asList(t).map((row): DictItem => ({ value: row[id], label: row[name] }))
}
const teams = () => ask('post', '/user/getOfficeByPId', {})

interface Options {
  /** Where the workflow's states are asked for, and the condition that names one. */
  states: readonly [url: string, params: Params]
  state: string
  /** Grades are those by severity, whatever the deployment does elsewhere. */
  bySeverity?: boolean
  more?: readonly Condition[]
}
/** What reviewers search their records by. */
export const reviewConditions = ({ states: [url, params], state, bySeverity, more = [] }: Options): Condition[] => [
  { key: 'deptId', label: '上报班组', offers: teams },
  { key: 'officeId', label: '运维班组', offers: teams },
  {
    key: 'recordLine',
    label: '线路',
    offers: ({ officeId }) => ask('get', '/danger/getLineByOffice', { deptId: officeId }, 'id', 'lineName'),
  },
  {
    key: 'recordTower',
    label: '杆塔',
    offers: ({ recordLine, officeId }) =>
      ask('get', '/xunshi/getTowerByLine', { lineId: recordLine, unitid: officeId }, 'id', 'towerName'),
  },
  {
    key: 'dangerRange',
    label: '风险等级',
    dict: gradeScheme() === '1' && !bySeverity ? 'danger_Range_Level' : 'DANGER_TYPE_DESCRIBE_GRADE',
  },
  { key: state, label: '风险状态', offers: () => ask('get', url, params, 'value', 'label') },
  ...more,
  { key: 'firstDateStr', label: '时间', date: {}, optional: true },
  { key: 'endDateStr', label: '至', date: {}, optional: true },
]
