import { vi } from 'vitest'
import { dayPlan } from '../demo/dayplanpatrol/plans'
import type { PlanTowerRow } from '@/domain/flight/towerList'
import type { ListScreen } from '@/kit/list/listScreen'
import { client, question, settled, tapQuestion } from './client'
import { throughFlight } from './flights'

/** Gives a plan of the demo these towers in place of its own. In the plan, the id of each is "p-" and the tower's. */
export function planOf(id: string, towerIds: string[]) {
  const plan = dayPlan(client.world, id)!
  plan.towers = towerIds.map(towerId => ({ id: `p-${towerId}`, towerId, done: false }))
  return plan
}
export const qd = (...orders: number[]) => orders.map(order => `l-qd-${String(order).padStart(3, '0')}`)
export const towerIds = (rows?: readonly object[]) => (rows as PlanTowerRow[] | undefined)?.map(row => row.towerId)

export async function listed<R>(screen: ListScreen<R>) {
  await vi.waitUntil(() => !screen.list.loading, { interval: 5, timeout: 5000 })
  await settled()
  return screen
}
export function tick<R extends PlanTowerRow>(screen: ListScreen<R>, ...ids: string[]) {
  for (const id of ids) screen.ticks!.tap(screen.rows.find(row => row.towerId === id)!)
}
/** Taps a button at the foot, and those of the questions that follow, and waits until its work has ended. */
export const start = <R>(screen: ListScreen<R>, label: string, ...answers: string[]) =>
  throughFlight(async () => {
    let ended = false
    const button = screen.tickActions().find(one => one.label === label)!
    const running = button.tap().finally(() => (ended = true))
    for (const answer of answers) {
      await vi.waitUntil(question)
      await tapQuestion(answer)
    }
    await vi.waitUntil(() => ended, { interval: 100, timeout: 10_000 })
    await running
  })
