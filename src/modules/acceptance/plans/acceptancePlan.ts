import { shallowRef } from 'vue'
import { goto } from '@/core/screens'
import { spokenTime } from '@/kit/dates/format'
import { listScreen } from '@/kit/list'
import { orNothing } from '@/kit/load'
import { split } from './planFields'
import { initLine, orNone, type Plan, planKinds, planPage, type PlanType, towersOf } from './requests'

/** The plans of one kind; the server decides which of them the user sees. */
export function acceptancePlanListCtrl({ planType }: { planType: PlanType }) {
  const { work, groupPrefix, add, edit } = planKinds[planType]
  const goToAdd = () => goto(add)
  /** "1" shows the plan, "2" changes it. */
  const goToDetailsPage = (item: Plan, type: '1' | '2') => goto(edit, { item, type })
  // a plan names its lines and towers by their ids alone
  const lines = shallowRef<Awaited<ReturnType<typeof initLine>>>([])
  const linesLoaded = orNone(initLine()).then(answer => (lines.value = answer))
  const towers = new Map<string, Awaited<ReturnType<typeof towersOf>>>()
  async function loadTowers(lineId: string) {
    const found = towers.has(lineId) ? undefined : await orNothing(towersOf(lineId))
    if (found) towers.set(lineId, found)
  }
  /** "110kV东山线001-012": a group may have several plans for one line and day. */
  const stretchesOf = ({ lineIds, startTowers, endTowers }: Plan) =>
    split(lineIds).map((lineId, at) => {
      const ends = [startTowers, endTowers].map(ids => split(ids)[at])
      const numbers = ends.flatMap(id => towers.get(lineId)?.find(tower => tower.id === id)?.towerNo ?? [])
      return `${lines.value.find(({ xlid }) => xlid === lineId)?.lineName ?? ''}${numbers.join('-')}`
    })
  return listScreen<Plan>({
    title: `${work}计划`,
    async pages({ pageNo }) {
      const page = await planPage(planType, pageNo)
      // names that came after the rows would push them down
      const lineIds = new Set(page.rows?.flatMap(plan => split(plan.lineIds)))
      await Promise.all([linesLoaded, ...[...lineIds].map(loadTowers)])
      return page
    },
    row: plan => ({
      title: plan.lName ? groupPrefix + plan.lName : `${work}小组`,
      right: spokenTime(plan.acceptanceDate?.slice(0, 10)),
      lines: [
        stretchesOf(plan).join('、'),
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
