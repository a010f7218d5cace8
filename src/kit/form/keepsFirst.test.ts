import { expect, test } from 'vitest'
import { nextTick, reactive } from 'vue'
import { entriesOf, enterInto } from './entries'
import { keepsFirst } from './keepsFirst'

test.each([
  ['goes with the only photo', undefined, []],
  ['stays where the user has chosen it since', { id: 't-2' }, [{ id: 't-2' }]],
])('the tower that a report was begun with %s', async (_case, chosen, left) => {
  const draft = reactive({
    form: { tower: { id: 't-1' } },
    photos: { photos: [] as { stored?: boolean }[] },
    voices: { notes: [] },
  })
  keepsFirst(draft, 'tower')
  const entered = () => entriesOf(draft.form).map(({ value }) => value)
  draft.photos.photos = [{}]
  await nextTick()
  expect(entered()).toEqual([{ id: 't-1' }])
  if (chosen) enterInto(draft.form, { tower: chosen }, { field: 'tower' })
  draft.photos.photos = []
  await nextTick()
  expect(entered()).toEqual(left)
})

test('the next record is begun with its own tower, where it takes over what was entered', async () => {
  const draft = reactive({ form: { tower: 't-1', words: '' }, photos: { photos: [] }, voices: { notes: [] } })
  keepsFirst(draft, 'tower')
  enterInto(draft.form, { words: '锈蚀' })
  await nextTick()
  const next = { tower: 't-2', words: '' }
  enterInto(next, { words: '锈蚀' })
  draft.form = next
  await nextTick()
  expect(entriesOf(draft.form).map(({ value }) => value)).toEqual(['锈蚀', 't-2'])
})
