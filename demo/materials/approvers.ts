import { type Answers, yes } from '../answers'

/** Those who approve above the applicant, in groups. */
const groups = { 分公司: 'u-liuyang', 物资部门: 'u-sunhao' }

export const answers: Answers = {
  'GET /Material/findSjshPeo': (_asked, world) =>
    yes(Object.entries(groups).map(([name, id]) => ({ name, userList: [{ id, name: world.person(id)!.empName }] }))),
}
