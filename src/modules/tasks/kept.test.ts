/*
 * Checks that what a user has entered in a task or month plan form is there again when the form is
 * next opened. Three cases hand `keptForm` a way to open the form, a way to fill it and a function
 * that reduces the entries to comparable values. The last two tests change the task or the year
 * between two openings, so they call `open` and `endClient` themselves.
 */
import { expect, test, vi } from 'vitest'
import { fill } from '@/kit/form/fields'
import { detailsOf, publishedRow } from '../../../demo/tasks/dispatch'
import { tasks } from '../../../demo/tasks/work'
import { tapChoice } from '../../../test/choices'
import { client, settled } from '../../../test/client'
import { endClient, type Form, keptForm, open } from '../../../test/forms'
import { monthTaskXiaDaCtrl } from './dispatch/forms/monthTaskXiaDa'
import { type TaskForm, taskForm } from './dispatch/forms/taskForm'
import { special } from './dispatch/forms/taskRules'
import { changeRules } from './dispatch/forms/xiugairenwu'

/**
 * Ids stand in for the place and person objects, so the comparison does not hinge on two openings
 * yielding the same objects.
 */
const ticked = ({ groups, participants }: TaskForm) => [
  groups.value.map(({ ticks }) => ticks.chosen.map(place => place.id)),
  participants.chosen.map(person => person.id),
]
const lines = { lineIds: 'l-tq,l-qd,' }
/**
 * The task is looked up at the call, so an opening sees towers added since the last one. Where
 * both spread objects have a member, the one from `detailsOf` wins.
 */
const published = () => {
  const task = tasks(client.world).find(({ id }) => id === 'task-today')!
  return { ...publishedRow(client.world, task), ...detailsOf(client.world, task) }
}

keptForm('towers, a team and its people for a task', {
  as: 'wangfang',
  state: 'renwuxiadaForTeShu',
  params: { item: lines, type_teshu: 1 },
  open: () => taskForm(special(lines, 1)),
  async fill({ rules, entries, groups, people, participants, tapPlace }) {
    tapPlace(groups.value[1], groups.value[1].places[2])
    await settled(fill(rules.fields.team![0], entries))
    await tapChoice('输电运维二班')
    participants.tap(people.rows[0])
  },
  entered: task => [task.entries.officeid, ticked(task)],
})
keptForm('a tower and a lineman taken off a published task', {
  as: 'wangfang',
  state: 'xiugairenwuForTeShu',
  params: { item: { id: 'task-today' } },
  open: () => taskForm(changeRules(published(), 'xiugairenwuForTeShu')),
  fill({
    groups: {
      value: [group],
    },
    participants,
    tapPlace,
  }) {
    tapPlace(
      group,
      group.ticks.chosen.find(place => !place.finished)!,
    )
    participants.tap(participants.chosen[0])
  },
  entered: ticked,
})
keptForm('months and towers of a plan', {
  as: 'wangfang',
  state: 'monthTaskXiaDa',
  open: () => monthTaskXiaDaCtrl(false),
  async fill({ plan, months, yuefenList, towers, towerList }) {
    Object.assign(plan, { year: '2031', voltageLevel: '220', manager: 'u-liwei', lineId: 'l-qd' })
    // The line is set and awaited before the towers are tapped: index 11 needs at least twelve
    // rows in `towerList`.
    await settled()
    months.tap(yuefenList.value[2])
    towers.tap(towerList.rows[11])
  },
  entered: ({ months, towers }) => [months.chosen, towers.chosen.map(tower => tower.towerId)],
})

test('what a colleague has ticked meanwhile stays ticked when the change of a task comes back', async () => {
  const change: Form<TaskForm> = {
    as: 'wangfang',
    state: 'xiugairenwuForTeShu',
    params: { item: { id: 'task-today' } },
    open: () => taskForm(changeRules(published(), 'xiugairenwuForTeShu')),
    fill() {},
    entered: ticked,
  }
  const { ctrl } = await open(change)
  const [group] = ctrl.groups.value
  const [mine, theirs] = group.places.filter(place => !group.ticks.has(place))
  ctrl.tapPlace(group, mine)
  await settled()
  endClient()
  // Added after the first client has ended; the second opening learns of it through `published()`.
  tasks(client.world)
    .find(({ id }) => id === 'task-today')!
    .towerIds.push(theirs.id)
  const again = (await open(change)).ctrl.groups.value[0].ticks
  // Both places belong to the first form and are looked up in the ticks of the second. `has` is
  // passed without its object, so it must not depend on `this`.
  expect([mine, theirs].map(again.has)).toEqual([true, true])
})

test('the December of a plan that comes back in January is not ticked as that of the new year', async () => {
  vi.setSystemTime(new Date(2026, 11, 31, 17))
  const plan: Form<ReturnType<typeof monthTaskXiaDaCtrl>> = {
    as: 'wangfang',
    state: 'monthTaskXiaDa',
    open: () => monthTaskXiaDaCtrl(false),
    fill() {},
    entered: ({ months }) => months.chosen,
  }
  const { ctrl } = await open(plan)
  ctrl.plan.taskName = '年末特巡'
  ctrl.months.tap(12)
  await settled()
  endClient()
  // Fifteen hours later the year is 2027, so a kept 12 would now mean December 2027.
  vi.setSystemTime(new Date(2027, 0, 1, 8))
  const again = (await open(plan)).ctrl
  // Back to the real clock before the assertion, so that a failed one does not leave the set date
  // behind.
  vi.useRealTimers()
  expect([again.plan.taskName, again.months.chosen]).toEqual(['年末特巡', []])
})
