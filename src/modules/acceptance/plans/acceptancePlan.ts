import { shallowRef } from 'vue'
import { goto } from '@/core/screens'
import { spokenTime } from '@/kit/dates/format'
import { listScreen } from '@/kit/list'
import { initLine, orNone, type Plan, planKinds, planPage, type PlanType } from './requests'

/** The plans of one kind; the server decides which of them the user sees. */
export function acceptancePlanListCtrl({ planType }: { planType: PlanType }) {
  const { work, groupPrefix, add, edit } = planKinds[planType]
  const goToAdd = () => goto(add)
  /** "1" shows the plan, "2" changes it. */
  const goToDetailsPage = (item: Plan, type: '1' | '2') => goto(edit, { item, type })
  // a plan names its lines by their ids alone
  const lines = shallowRef<Awaited<ReturnType<typeof initLine>>>([])
  const linesLoaded = orNone(initLine()).then(answer => (lines.value = answer))
  const linesOf = ({ lineIds = '' }: Plan) =>
    lines.value.filter(({ xlid }) => lineIds.split(',').includes(xlid)).map(({ lineName }) => lineName)
  return listScreen<Plan>({
    title: `${work}计划`,
    async pages({ pageNo }) {
      const page = await planPage(planType, pageNo)
      // names that came after the rows would push them down
      await linesLoaded
      return page
    },
    row: plan => ({
      title: plan.lName ? groupPrefix + plan.lName : `${work}小组`,
      right: spokenTime(plan.acceptanceDate?.slice(0, 10)),
      lines: [
        linesOf(plan).join('、'),
        `组长：${plan.teamLeaderName ?? ''}`,
        `组员：${plan.teamMemberNames ?? ''}`,
        plan.remarks,
      ],
    }),
    open: plan => goToDetailsPage(plan, '1'),
    actions: plan => [{ label: '修改', look: 'aside', run: () => goToDetailsPage(plan, '2') }],
    buttons: () => [{ label: `新增${work}计划`, look: 'main', run: goToAdd }],
  })
}
