import { expect, test } from 'vitest'
import { lateWrites, locals, setting, storedList } from './locals'

// whatever a key was declared as, anything may lie there
const key = 'key' as never

test.each([
  ['absent', undefined, {}],
  ['empty', '', {}],
  ['half a record', '{"value":', {}],
  ['plain text', 'liwei', {}],
  ['nothing', 'null', {}],
  ['an empty text that was stored', '""', ''],
])('a key that is %s reads without harm', (_case, text, read) => {
  if (text !== undefined) localStorage.setItem(key, text)
  expect(locals.getObject(key)).toEqual(read)
  expect(setting(key)).toBeUndefined()
  expect(storedList(key)).toEqual([])
  expect(locals.get(key, 'other')).toBe(text || 'other')
})

test('what was cleared is not put back by the next start', () => {
  locals.set('LOCAL_TOKEN_KEY', 'secret')
  locals.clear()
  expect(localStorage.getItem('LOCAL_TOKEN_KEY')).toBeNull()
  expect(lateWrites.toCopy.get('LOCAL_TOKEN_KEY')).toMatchObject({ text: undefined })
})
