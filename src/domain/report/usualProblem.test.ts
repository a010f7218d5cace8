import { expect, test } from 'vitest'
import { reactive } from 'vue'
import { usualProblem } from './usualProblem'

test('a usual problem that was tapped by mistake gives back the words that it has replaced', () => {
  const draft = reactive({ id: 'first', form: { recordRemarks: '引流线松股，需带梯子' } })
  const labels = ['导线断股', '塔材锈蚀'].map(label => ({ label, value: label }))
  const tap = usualProblem(draft, () => labels)
  const [strands, rust] = labels
  tap(strands)
  expect(draft.form.recordRemarks).toBe('导线断股')
  tap(rust)
  tap(rust)
  expect(draft.form.recordRemarks).toBe('引流线松股，需带梯子')

  tap(rust)
  // the next report was begun with a label: the words before it belong to another one
  draft.id = 'next'
  tap(rust)
  expect(draft.form.recordRemarks).toBe('')
})
