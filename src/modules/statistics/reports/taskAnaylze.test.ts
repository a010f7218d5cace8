/*
 * Checks how the task report narrows its list. The server sends the tasks once per load, and the
 * company's usual level and the user's search are applied to them on the phone.
 */
import { expect, test } from 'vitest'
import { feedback } from '@/core/feedback'
import { setInstallation } from '@/core/installation'
import { resumes } from '@/core/screens'
import { fill } from '@/kit/form/fields'
import { tapChoice } from '../../../../test/choices'
import { answer, askedAll, opened, openScreen, settled, signIn } from '../../../../test/client'
import { taskAnaylzeCtrl } from './taskAnaylze'

test("a company's usual level holds after each load; a search narrows on the phone, as it was entered", async () => {
  setInstallation({ companyOf220kV: signIn('liuyang').companyId })
  const key = 'GET /tongji/findTaskAnaylzeList'
  const t = [
    { id: 'a', voltageLevel: '220kV', lineName: '泉东线', percent: '100' },
    { id: 'b', voltageLevel: '110kV', lineName: '东山线', percent: '50' },
    { id: 'c', voltageLevel: '110kV', lineName: '西山线', percent: '0' },
  ]
  answer(key, () => ({ t }))
  const ctrl = await opened(taskAnaylzeCtrl)
  const table = () => ctrl.latest.figures!.table!
  expect(table().rows).toEqual([t[0]])
  // This task is complete, so it leads to no towers.
  expect(table().tap!(t[0])).toBe(false)

  // The name is trimmed and matches inside 东山线. 泉东线 contains it too but is 220kV, and 西山线 does not
  // contain it.
  Object.assign(ctrl.table.filter!.form, { voltageLevel: '110kV', lineName: ' 东 ' })
  await ctrl.table.filter!.search()
  expect(table().rows).toEqual([t[1]])
  expect(askedAll(key)).toHaveLength(1)
  answer('GET /tongji/getWeixunGantaForMonthTask', () => [])
  await (table().tap!(t[1]) as () => Promise<void>)()
  expect(feedback.popups.at(-1)!.props).toMatchObject({ title: '东山线未巡视杆塔' })
  // what was searched for stays so while it is renewed
  answer(key, () => ({ t: t.map(task => ({ ...task, percent: '100' })) }))
  // Two returns in quick succession cause one request between them, which the count of 3 at the
  // end relies on: opening, renewal and `load`.
  resumes.tell(20 * 60_000)
  feedback.popups.length = 0
  await settled(resumes.tell(20 * 60_000))
  expect(table().rows).toEqual([{ ...t[1], percent: '100' }])
  // A load by hand drops the search and goes back to the usual 220kV.
  await ctrl.load()
  expect(table().rows).toEqual([t[0]])
  expect(askedAll(key)).toHaveLength(3)
  expect(ctrl.latest.caption).toContain('本次只显示220kV')
})

// Levels come as plain texts or as label and value, and the tasks' '110kV' may equal either of the
// two.
test.each([[['110kV']], [[{ label: '110千伏', value: '110kV' }]], [[{ label: '110kV', value: '3' }]]])(
  'tasks are found by a level that comes as %j',
  async levels => {
    signIn()
    answer('GET /bas/getVoltageLevelList', () => levels)
    // The task without a level must drop out.
    answer('GET /tongji/findTaskAnaylzeList', () => ({ t: [{ id: 'b', voltageLevel: '110kV' }, { id: 'a' }] }))
    const { ctrl } = openScreen(taskAnaylzeCtrl)
    const filter = ctrl.table.filter!
    await settled(fill(filter.conditions[0], filter.form))
    await tapChoice(typeof levels[0] === 'string' ? levels[0] : levels[0].label)
    await filter.search()
    expect(ctrl.latest.figures!.table!.rows).toMatchObject([{ id: 'b' }])
  },
)
