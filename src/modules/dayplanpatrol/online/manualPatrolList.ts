import { context } from '@/core/context'
import { pick } from '@/core/feedback'
import { goto } from '@/core/screens'
import { isCorridorPlan, isTowerBodyPlan } from '@/domain/visit/minimumStay'
import { spokenTime } from '@/kit/dates/format'
import { listScreen, type ListScreen } from '@/kit/list'
import { shallowRef } from 'vue'
import { type DayPlan, nameOf, plansPage, towersDone, towersLeft } from './requests'

declare module '@/core/context' {
  interface Context {
    /** The tab that was chosen last on any of the lists that have two. */
    onclickType?: '1' | '2'
  }
}

const kinds = [
  { text: '正常巡视', value: '1' },
  { text: '特殊巡视', value: '2' },
]

/** What a pending plan patrols, and whether as a normal or a special patrol. */
export function badgesOf({ planType }: DayPlan) {
  if (!isTowerBodyPlan(planType) && !isCorridorPlan(planType)) return []
  return [
    isCorridorPlan(planType) ? { text: '通道', color: '#028aff' } : { text: '本体', color: '#4089A3' },
    ['1', '5'].includes(String(planType))
      ? { text: '正常巡视', color: '#3fa0b3' }
      : { text: '特殊巡视', color: '#b33f54d1' },
  ]
}

/** The day plans that the user is to walk, and those that he has. */
export function manualPatrolCtrl() {
  context.onclickType ??= '1'
  const kind = shallowRef<(typeof kinds)[number]>()

  /** Narrows the list to normal or special patrols. Returns true when the user has chosen. */
  async function gotoManualTourType() {
    const chosen = await pick('选择人工巡视计划类型', kinds, ({ text }) => text)
    if (chosen) kind.value = chosen
    return !!chosen
  }

  const screen: ListScreen<DayPlan> = listScreen({
    title: '人工巡视',
    empty: '暂无巡视计划',
    tabs: {
      items: [
        { code: '1', label: '待巡视' },
        { code: '2', label: '已完成' },
      ],
      kept: 'onclickType',
      // shows all kinds again
      tapped: () => (kind.value = undefined),
    },
    pages: ({ pageNo, tab }) =>
      plansPage(pageNo, tab === '2' ? { status: '1' } : { status: '0', spepatrolType: kind.value?.value ?? '' }),
    key: plan => plan.id,
    corner: () =>
      screen.tab === '1' ? { label: kind.value?.text ?? '筛选', run: gotoManualTourType, after: 'reload' } : undefined,
    row: plan => ({
      title: nameOf(plan),
      right: `${towersDone(plan)}/${plan.planTowerNums ?? 0}基`,
      tone: towersLeft(plan) ? undefined : 'good',
      lines: [plan.optime && `计划日期：${spokenTime(String(plan.optime).slice(0, 10))}`, plan.officeName],
    }),
    open(plan, tab) {
      context.towerPatrolType = tab === '2' ? '2' : '1'
      goto('towerPatrol', { item: plan })
    },
  })
  return screen
}
