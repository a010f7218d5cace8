/*
 * Takes the acceptance plan form down two roads, a new plan with type "0" and a change to plan-1
 * with type "2". Both run as sunhao and end in the same save request, so they differ in their
 * params and in what they enter.
 */
import { enterInto } from '@/kit/form/entries'
import { plans } from '../../../../demo/acceptance/plans'
import { client } from '../../../../test/client'
import { road } from '../../../../test/roads'
import { addAcceptancePlanCtrl } from './addAcceptancePlan'

const plan = { panelType: '1', panelName: '1', teamLeader: 'u-wangfang', teamMembers: 'u-yangfan', driverName: '老张' }
const stored = (world = client.world) => plans(world).find(({ id }) => id === 'plan-1')!
road('a group is sent out for an acceptance', {
  as: 'sunhao',
  state: 'addAcceptancePlan',
  open: () => addAcceptancePlanCtrl({ planType: '1', type: '0' }),
  fill({ form }) {
    const sections = [{ lineId: 'l-ds', startTower: 'l-ds-020', endTower: 'l-ds-025' }]
    Object.assign(form, plan, { sections })
  },
  record: 'POST /acceptancePlan/save',
})
road('the plan of a group is changed', {
  as: 'sunhao',
  state: 'addAcceptancePlan',
  // The spread hands the form an object of its own, so that assigning to its fields does not
  // change the stored plan.
  open: () => addAcceptancePlanCtrl({ planType: '1', type: '2', item: { ...stored() } }),
  fill: ({ form }) => void enterInto(form, { remarks: '带齐工具' }),
  record: 'POST /acceptancePlan/save',
  meanwhile: world => (stored(world).driverName = '老李'),
})
