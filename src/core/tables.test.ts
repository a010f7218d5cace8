/*
 * Runs the statements that `table` builds against the local database and reads the rows back.
 * `fill` stores three rows, and `ids` joins the ids found in the order of insertion, so one short
 * string shows exactly which rows match. Two tests first make the table by hand, with other
 * columns.
 */
import { expect, test } from 'vitest'
import { qavdb } from './database'
import { table } from './tables'

const notes = table('notes', { id: 'id', userId: 'text', state: 'text', size: 'integer' }, { indexes: [['userId']] })
const fill = () =>
  qavdb.transaction([
    notes.insert([
      { id: 'a', userId: 'u1', state: 1, size: 3 },
      { id: 'b', userId: 'u1', state: '' },
      { id: 'c', userId: 'u2' },
    ]),
  ])
const ids = async (where: Parameters<typeof notes.all>[0]) => (await notes.all(where)).map(row => row.id).join('')

// The state 1 is stored as the text "1"; null finds both the empty text of b and the missing value
// of c.
test.each([
  [{ userId: 'u1' }, 'ab'],
  [{ state: '1' }, 'a'],
  [{ state: null }, 'bc'],
  [{ id: ['c', 'a'], userId: 'u2' }, 'c'],
  [{ id: [] }, ''],
  [{ userId: undefined }, ''],
])('%j finds %j', async (where, found) => {
  await fill()
  expect(await ids(where)).toBe(found)
})

test('a removal by an id that is missing removes nothing', async () => {
  await fill()
  await qavdb.transaction([notes.remove({ id: undefined }), notes.update({ id: 'c' }, { userId: 'u1' })])
  expect(await ids({ userId: 'u1' })).toBe('abc')
})

test('rows come under the names given here, however the shell spells its columns, and are found by an index', async () => {
  const engine = await qavdb.open()
  // This table lacks state and size, which must exist by the time the row is read back whole.
  await engine.run([{ sql: 'CREATE TABLE NOTES (ID text, USERID text)' }])
  await fill()
  expect(await notes.one({ id: 'a' })).toEqual({ id: 'a', userId: 'u1', state: '1', size: 3 })
  expect(JSON.stringify(await qavdb.all('EXPLAIN QUERY PLAN SELECT * FROM notes WHERE userId = 1'))).toContain('INDEX')
})

test('values have the kind of their column, also in a table that a shell has made with numbers', async () => {
  const engine = await qavdb.open()
  // SQLite stores '7' as a number and 3 as a text here; `read` converts both back.
  await engine.run([{ sql: 'CREATE TABLE notes (id integer, userId real, state integer, size text)' }])
  await qavdb.transaction([notes.insert({ id: '7', userId: '12', state: '1', size: 3 })])
  expect(await notes.one({ state: '1' })).toEqual({ id: '7', userId: '12', state: '1', size: 3 })
})
