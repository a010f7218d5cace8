import { page } from '../answers'
import type { World } from '../world'

/** The workflow of requisitions, repairs and scrap: the head of the department decides, then the manager above him. */
const steps = [
  { name: '物资部门主管审批', by: 'u-sunhao', needSigna: 'need' },
  { name: '分管领导审批', by: 'u-liuyang', needSigna: 'noNeed' },
]
export const statusList = [
  { value: '01', label: '审批中' },
  { value: '02', label: '已通过' },
  { value: '03', label: '已退回' },
]
export interface Flow {
  currentStatus: '01' | '02' | '03'
  step: number
  /** The applicant's own steps have no `by`. */
  history: { by?: string; activityName: string; assigneeName?: string; endTime: string; comment: string }[]
}
export interface Paper {
  id: string
  applicant: string
  applyTime: number
  flow: Flow
}
export const dayOf = (time: number) => new Date(time).toLocaleDateString('sv')
export const newFlow = (): Flow => ({ currentStatus: '01', step: 0, history: [] })
const waitsFor = ({ flow }: Paper, userId?: string) => flow.currentStatus === '01' && steps[flow.step].by === userId

/** What lists and forms are told of a paper's applicant, and of where it stands. */
export function standing(world: World, { applicant, applyTime, flow }: Paper) {
  const step = flow.currentStatus === '01' ? steps[flow.step] : undefined
  const { empName, office } = world.person(applicant)!
  return {
    applicant,
    applicantName: empName,
    applyUnitName: office.name,
    applyTime: dayOf(applyTime),
    currentStatus: flow.currentStatus,
    currentStatusStr: step?.name ?? statusList.find(one => one.value === flow.currentStatus)!.label,
    needSigna: step?.needSigna,
  }
}

/** A page of one of the four tabs. */
export function tabPage<P extends Paper>(
  papers: P[],
  asked: Record<string, string>,
  me: string,
  row: (paper: P) => object,
) {
  const tabs: Record<string, (paper: P) => boolean> = {
    1: paper => paper.applicant === me,
    2: paper => waitsFor(paper, me),
    3: paper => paper.flow.history.some(step => step.by === me),
    4: () => true,
  }
  return page(papers.filter(tabs[asked.listType]).map(row), asked.pageNo, asked.pageSize)
}

/** What the applicant answers when he submits a paper again that has come back. */
export const resubmission = (world: World, applicant: string, remark = '') => ({
  activityName: '重新提交申请',
  assigneeName: world.person(applicant)?.empName,
  endTime: new Date().toLocaleString('sv'),
  comment: remark,
})
/** Takes a decision, or with an empty `comment` the applicant's resubmission; false when it is not his to give. */
export function decide(world: World, paper: Paper, by: string, comment: string, remark = '', signature = '') {
  const { flow } = paper
  if (!comment) {
    if (paper.applicant !== by || flow.currentStatus !== '03') return false
    Object.assign(flow, { currentStatus: '01', step: 0 })
    flow.history.push(resubmission(world, by, remark))
    return true
  }
  const { name: activityName, needSigna } = steps[flow.step]
  if (!waitsFor(paper, by) || (needSigna === 'need' && !signature)) return false
  const endTime = new Date().toLocaleString('sv')
  flow.history.push({
    by,
    activityName,
    assigneeName: world.person(by)?.empName,
    endTime,
    comment: `[${comment}] ${remark}`,
  })
  if (comment === '驳回') flow.currentStatus = '03'
  else if (steps[flow.step + 1]) flow.step++
  else flow.currentStatus = '02'
  return true
}

export function withdraw(paper: Paper | undefined, by?: string) {
  if (!paper || paper.applicant !== by || paper.flow.currentStatus !== '01') return { status: '1' }
  paper.flow.currentStatus = '03'
  return { status: '0' }
}
/** Only one that has come back can be deleted. */
export function remove(papers: Paper[], id: string, by?: string) {
  const at = papers.findIndex(paper => paper.id === id && paper.applicant === by && paper.flow.currentStatus === '03')
  if (at >= 0) papers.splice(at, 1)
  return { status: at >= 0 ? '0' : '1' }
}
