import { loading, notice } from '@/core/feedback'
import { type Field, type Member, noteOf, repeated } from '@/kit/form'
import { orNothing } from '@/kit/load'
import { pickAmong, pickMany, pickOne } from '@/kit/pick/pickRows'
import { groupNames, groupTypes } from './assumed'
import {
  type Crew,
  dictionary,
  findPlanByName,
  initLine,
  loadEmps,
  offices,
  type Person,
  planKinds,
  type PlanType,
  towersOf,
} from './requests'

/** A stretch of a line; names and numbers are only shown. */
export interface Stretch {
  lineId: string
  lineName?: string
  startTower?: string
  startTowerNo?: string
  endTower?: string
  endTowerNo?: string
}
export interface PlanForm extends Crew {
  panelType?: string
  panelTypeStr?: string
  panelName?: string
  panelNameStr?: string
  acceptanceDate?: string
  /** Shown on the form, and no part of the plan. */
  officeName?: string
  sections: Stretch[]
  remarks?: string
}

export const say = (text: string) => void notice(text, 1100)
export const split = (joined?: string) => (joined ? joined.split(',') : [])

export function crewOf(plan: Crew): Crew {
  const { teamLeader, teamLeaderName, teamMembers, teamMemberNames, driverName, licensePlate, driverTel } = plan
  const { peijianPersonnel, peijianPlate, peijianTel } = plan
  const cars = { driverName, licensePlate, driverTel, peijianPersonnel, peijianPlate, peijianTel }
  return { teamLeader, teamLeaderName, teamMembers, teamMemberNames, ...cars }
}
const crew = Object.keys(crewOf({})) as Member<Crew>[]
/** Whether the people have come with the group that the user has chosen. Else they are still those of the stored plan. */
function cameWithGroup(form: PlanForm) {
  const group = noteOf(form, 'panelName')
  return !!group && crew.some(member => noteOf(form, member)?.at === group.at)
}

/** The groups of a type: each type has a dictionary of its own. */
export const groupsOf = async (planType: PlanType, panelType: string) =>
  (await dictionary(groupNames + panelType))?.map(({ value, label }) => ({
    value,
    label: planKinds[planType].groupPrefix + label,
  }))

const people = { pages: loadEmps, label: (person: Person) => person.empName, placeholder: '请输入姓名' }
async function chooseLeader() {
  const leader = await pickOne({ title: '小组组长', ...people })
  return leader && { teamLeader: leader.id, teamLeaderName: leader.empName }
}
async function chooseMemberList({ teamMembers, teamMemberNames }: PlanForm) {
  const chosen = split(teamMembers).map((id, at) => ({ id, empName: split(teamMemberNames)[at] }))
  const members = await pickMany({
    title: '小组组员',
    ...people,
    idOf: person => String(person.id),
    chosen,
    mayBeNone: true,
  })
  if (!members) return
  return {
    teamMembers: members.map(({ id }) => id).join(','),
    teamMemberNames: members.map(people.label).join(','),
  }
}

const towerField = (key: 'startTower' | 'endTower', label: string): Field<Stretch> => ({
  key,
  label,
  labelKey: `${key}No`,
  knownOnly: true,
  title: '选择杆塔',
  required: true,
  async offers({ lineId }) {
    if (!lineId) return say('请先选择线路！')
    return (await towersOf(lineId)).map(({ id, towerNo }) => ({ value: id, label: towerNo }))
  },
})

/** The parts of the form. At the save, what is missing is told in this order. */
export function planSections(
  planType: PlanType,
  shown: () => PlanForm,
): { title: string; fields: Field<PlanForm>[] }[] {
  const { work } = planKinds[planType]
  /** A group begins with the people and cars of its last plan: they are chosen with it. */
  async function chooseGroup(form: PlanForm) {
    const { panelType } = form
    if (!panelType) return say('请先选择小组类型！')
    const groups = await loading(() => groupsOf(planType, panelType))
    if (!groups) return say('没有小组名称可选，请联系管理员！')
    const group = await pickAmong('小组名称', groups, ({ label }) => label)
    if (!group) return
    const { value: panelName, label: panelNameStr } = group
    const last = await orNothing(loading(() => findPlanByName({ planType, panelType, panelName })))
    // a group without a plan changes nobody: what a colleague changes in the people meanwhile holds
    return { panelName, panelNameStr, ...((last || cameWithGroup(form)) && crewOf(last ?? form)) }
  }
  const group: Field<PlanForm>[] = [
    {
      key: 'officeName',
      label: `${work}单位`,
      title: `选择${work}单位`,
      offers: async () => (await offices()).map(({ name }) => ({ value: name, label: name })),
    },
    {
      key: 'panelType',
      label: '小组类型',
      labelKey: 'panelTypeStr',
      knownOnly: true,
      required: true,
      offers: async () => (await dictionary(groupTypes)) ?? say('没有小组类型可选，请联系管理员！'),
      empties: ['panelName', 'panelNameStr'],
    },
    {
      key: 'panelName',
      label: '小组名称',
      labelKey: 'panelNameStr',
      knownOnly: true,
      required: true,
      together: ['panelType', 'panelTypeStr'],
      // `chooseGroup` fills them all. What the user changes there goes with his group, where he takes a colleague's
      get empties() {
        return cameWithGroup(shown()) ? crew : []
      },
      choose: chooseGroup,
    },
    { key: 'teamLeader', label: '小组组长', labelKey: 'teamLeaderName', required: true, choose: chooseLeader },
    {
      key: 'teamMembers',
      label: '小组组员',
      labelKey: 'teamMemberNames',
      joined: true,
      required: true,
      choose: chooseMemberList,
    },
    { key: 'acceptanceDate', label: `${work}日期`, date: {} },
  ]
  const line: Field<Stretch> = {
    key: 'lineId',
    label: '线路',
    labelKey: 'lineName',
    knownOnly: true,
    title: `选择${work}线路`,
    required: true,
    offers: async () => (await initLine()).map(({ xlid, lineName }) => ({ value: xlid, label: lineName })),
    empties: ['startTower', 'startTowerNo', 'endTower', 'endTowerNo'],
  }
  const sections = repeated<PlanForm>({
    key: 'sections',
    label: '验收区段',
    required: true,
    fields: [line, towerField('startTower', '开始杆塔'), towerField('endTower', '结束杆塔')],
    fresh: () => ({ lineId: '' }),
  })
  const cars: Field<PlanForm>[] = [
    { key: 'driverName', label: '司机' },
    { key: 'licensePlate', label: '车牌号' },
    { key: 'driverTel', label: '司机电话', type: 'tel' },
    { key: 'peijianPersonnel', label: '陪检人员' },
    { key: 'peijianPlate', label: '陪检车牌' },
    { key: 'peijianTel', label: '陪检电话', type: 'tel' },
    { key: 'remarks', label: '备注', type: 'area' },
  ]
  return [
    { title: `${work}小组`, fields: group },
    { title: '线路和杆塔', fields: [sections] },
    { title: '车辆和陪检', fields: cars },
  ]
}
