import { beforeEach, expect, test } from 'vitest'
import { reactive } from 'vue'
import { openScreen, question, settled, signIn } from '../../../test/client'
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

test('what was entered into a row that is gone after the client has ended is told at the next save', async () => {
  const openWith = (sections: Section[]) =>
    openScreen(() => {
      const plan = reactive({ sections })
      keepEntered({ plan }, { name: 'plan', state: { ready: true } })
      return plan
    }).ctrl
  const plan = openWith([{ id: 'a', tower: '003' }])
  await settled()
  enter(tower, plan.sections[0], '008')
  await settled()

  const resumed = openWith([])
  await settled()
  expect(await renew(resumed, { load: async () => ({ sections: [] }), fields: () => [list] })).toBe(false)
  expect(question()?.text).toContain('终止杆塔：008')
})
