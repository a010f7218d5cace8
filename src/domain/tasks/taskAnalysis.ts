import type { DictItem } from '@/core/dicts'
import { asList } from '@/core/locals'
import { unrefusedBare } from '@/kit/load'
import { chooser } from '@/kit/report/chooser'
import type { Column } from '@/kit/table/columns'

/** A month's task, with how far it has reached its towers. */
export interface AnalysedTask {
  id: string
  deptId?: string
  /** "100" when every tower was reached. */
  percent?: string | number
  voltageLevel?: string
  lineName?: string
  // no server is known to send these
  name?: string
  deptName?: string
  towerNum?: string | number
}
export const taskColumns: Column<AnalysedTask>[] = [
  { label: '任务', text: task => task.name || task.lineName },
  { label: '到达率', text: task => ((task.percent ?? '') === '' ? undefined : `${task.percent}%`) },
  { label: '杆塔数', text: task => task.towerNum },
  { label: '班组', text: task => task.deptName },
]

/** A choice above the analysis. It begins with "全部", for which its `value` is undefined. */
export function narrowing(label: string, offers: () => Promise<DictItem[] | undefined>) {
  const everything = { label: '全部', value: '' }
  const choice = chooser({
    label,
    onlyChanges: true,
    offers: () => offers().then(items => items && [everything, ...items]),
  })
  return Object.assign(choice, { value: () => choice.chosen?.value || undefined })
}
/** The work types and the grades of importance, which come in one answer. */
export function typeAndGrade() {
  type Lists = Partial<Record<'workTypeList' | 'gradeList', DictItem[]>>
  const list = (name: keyof Lists) => async () =>
    asList((await unrefusedBare<Lists>({ method: 'post', url: '/tongji/getData' }))[name])
  const type = narrowing('工作类型', list('workTypeList'))
  const grade = narrowing('重要程度', list('gradeList'))
  return { choosers: [type, grade], params: () => ({ type: type.value(), grade: grade.value() }) }
}
