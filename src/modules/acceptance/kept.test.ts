import { enterInto } from '@/kit/form/entries'
import { tapItem } from '@/kit/form/fields'
import { plans } from '../../../demo/acceptance/plans'
import { client } from '../../../test/client'
import { keptForm, type } from '../../../test/forms'
import { addAcceptancePlanCtrl } from './plans/addAcceptancePlan'

const shown = ({ form: plan }: ReturnType<typeof addAcceptancePlanCtrl>) => [
  plan.panelTypeStr,
  plan.remarks,
  plan.sections.map(({ lineName, startTowerNo }) => [lineName, startTowerNo]),
]
const added = { lineId: 'l-ds', lineName: '110kV东山线', startTower: 'l-ds-020', startTowerNo: '020' }

keptForm('the group and the stretches of a new plan', {
  as: 'sunhao',
  state: 'addAcceptancePlan',
  open: () => addAcceptancePlanCtrl({ planType: '1', type: '0' }),
  fill({ form: plan, sections: [group, , more] }) {
    const types = [{ value: '1', label: '登塔组' }]
    tapItem(
      group.fields.find(({ key }) => key === 'panelType')!,
      plan,
      types[0],
      types,
    )
    enterInto(plan.sections[0], added)
    enterInto(plan, { sections: [...plan.sections, { ...added, startTowerNo: '021' }] })
    type(more.fields, plan, { remarks: '带齐工具' })
  },
  entered: shown,
})
keptForm('another stretch of a stored plan', {
  as: 'sunhao',
  state: 'editAcceptancePlan',
  params: { item: { id: 'plan-1' }, type: '2' },
  open: () =>
    addAcceptancePlanCtrl({
      planType: '1',
      type: '2',
      item: { ...plans(client.world).find(({ id }) => id === 'plan-1')! },
    }),
  fill: ({ form: plan }) => enterInto(plan, { sections: [...plan.sections, added] }),
  entered: shown,
})
