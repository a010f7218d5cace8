import { pick } from '@/core/feedback'
import { http, type Params } from '@/core/http'
import { asList } from '@/core/locals'
import type { Condition } from '@/kit/filter/listFilter'
import { pickOne } from '@/kit/pick/pickRows'
import { gradeScheme } from './grades'

interface Choice {
  id: string
  name: string
}
/** A condition chosen among what the server offers, with "全部" before it. */
const choice = (key: string, label: string, load: (form: Record<string, string>) => Promise<Choice[]>): Condition => ({
  key,
  label,
  labelKey: `${key}Label`,
  async choose(form) {
    const rows = [{ id: '', name: '全部' }, ...(await load(form))]
    const name = (row: Choice) => row.name
    const row = await (rows.length > 9 ? pickOne({ title: label, rows, label: name }) : pick(label, rows, name))
    return row && { [key]: row.id, [`${key}Label`]: row.name }
  },
})
async function ask(method: 'get' | 'post', url: string, params: Params, id = 'id', name = 'name') {
  const { t } = await http<Record<string, string>[]>({ method, url, params, timeout: 15_000 })
  return asList(t).map((row): Choice => ({ id: row[id], name: row[name] }))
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
  choice('deptId', '上报班组', teams),
  choice('officeId', '运维班组', teams),
  choice('recordLine', '线路', ({ officeId }) =>
    ask('get', '/danger/getLineByOffice', { deptId: officeId }, 'id', 'lineName'),
  ),
  choice('recordTower', '杆塔', ({ recordLine, officeId }) =>
    ask('get', '/xunshi/getTowerByLine', { lineId: recordLine, unitid: officeId }, 'id', 'towerName'),
  ),
  {
    key: 'dangerRange',
    label: '风险等级',
    dict: gradeScheme() === '1' && !bySeverity ? 'danger_Range_Level' : 'DANGER_TYPE_DESCRIBE_GRADE',
  },
  choice(state, '风险状态', () => ask('get', url, params, 'value', 'label')),
  ...more,
  { key: 'firstDateStr', label: '时间', date: {} },
  { key: 'endDateStr', label: '至', date: {} },
]
