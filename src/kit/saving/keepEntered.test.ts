import { beforeEach, expect, test } from 'vitest'
import { reactive } from 'vue'
import { openScreen, question, settled, signIn } from '../../../test/client'
import { entriesOf } from '@/kit/form/entries'
import { enter, type Field } from '@/kit/form/fields'
import { renew } from '@/kit/form/renew'
import { keepEntered } from './keepEntered'

beforeEach(() => void signIn('liwei'))

interface Section {
  id: string
  tower: string
}
const tower: Field<Section> = { key: 'tower', label: '终止杆塔' }
const list: Field<any> = { key: 'sections', label: '区段', rows: { fields: [tower] as Field<any>[], fresh: Object } }

const openWith = (sections: Section[]) =>
  openScreen(() => {
    const plan = reactive({ sections })
    return { plan, kept: keepEntered({ plan }, { name: 'plan', state: { ready: true } }) }
  }).ctrl
/** The phone has ended the client while the user changed a row, which is gone when he comes back. */
async function resumedWithoutRow() {
  const { plan } = openWith([{ id: 'a', tower: '003' }])
  await settled()
  enter(tower, plan.sections[0], '008')
  await settled()
  // and once more before he saves
  openWith([])
  await settled()
  const resumed = openWith([])
  await settled()
  return resumed
}

test('what was entered into a row that is gone after the client has ended is told at the next save', async () => {
  const { plan } = await resumedWithoutRow()
  expect(await renew(plan, { load: async () => ({ sections: [] }), fields: () => [list] })).toBe(false)
  expect(question()?.text).toContain('终止杆塔：008')
})

test('it does not reach the record that the form shows next', async () => {
  const { plan, kept } = await resumedWithoutRow()
  expect(entriesOf(plan)).toHaveLength(1)
  await kept.open('next')
  expect(entriesOf(plan)).toEqual([])
})
