import { expect, test } from 'vitest'
import { phone } from '@/plugins/phone'
import { client } from '../../test/client'
import { identifier, type Engine, insertInto, openEngine, qavdb, setEngine } from './database'
import { dbService } from './offered'

test('named tables are there when the first statement runs, with the columns they lack', async () => {
  // the shell's table, older than this client
  await dbService.createTable('plans', 'id varchar(64), NAME varchar(64)')
  await qavdb.run(`INSERT INTO plans VALUES ('1', '春检')`)
  qavdb.define('plans', { id: 'varchar(64)', name: 'varchar(64)', status: 'varchar(2)' })
  qavdb.define('visits', { id: 'varchar(64)', done: 'integer' })
  const rows = [
    ['a', true],
    ['b', undefined],
  ]
  await Promise.all([
    qavdb.insertRows(insertInto('visits', ['id', 'done']), rows),
    qavdb.run('UPDATE plans SET status = ?', ['1']),
  ])
  expect(await qavdb.all('SELECT * FROM visits')).toEqual([
    { id: 'a', done: 1 },
    { id: 'b', done: null },
  ])
  expect(await qavdb.one('SELECT * FROM plans')).toEqual({ id: '1', NAME: '春检', status: '1' })
  expect(await qavdb.count('SELECT count(1) FROM visits WHERE id > ?', ['a'])).toBe(1)
})

test('texts of any length and every kind of value come back as they were stored', async () => {
  qavdb.define('kinds', { id: 'integer', value: 'varchar(64)' })
  const values = ['', '杆塔', '𠮷 😀', 'x'.repeat(200_000), 'short again', 12, 1.5, null]
  await qavdb.insertRows(
    insertInto('kinds', ['id', 'value']),
    values.map((value, id) => [id, value]),
  )
  const stored = await qavdb.all('SELECT value FROM kinds ORDER BY id')
  expect(stored.map(row => row.value)).toEqual(values.map(value => (typeof value === 'number' ? String(value) : value)))
})

test('many rows are all stored, in their order, and none that is short takes values of the next', async () => {
  qavdb.define('many', { id: 'integer', value: 'varchar(64)' })
  const rows = Array.from({ length: 1013 }, (_, id) => [id, `塔${id}`])
  await qavdb.insertRows(insertInto('many', ['id', 'value']), rows)
  await qavdb.insertRows(insertInto('many', ['id', 'value']), [[-1], ...rows])
  const stored = await qavdb.all('SELECT * FROM many ORDER BY rowid')
  expect(stored.map(Object.values)).toEqual([...rows, [-1, null], ...rows])
})

test('where a full phone has refused a table, its reader is told that, and the others are read', async () => {
  qavdb.define('visits', { id: 'varchar(64)' })
  const pages = await qavdb.count('PRAGMA page_count')
  await qavdb.all(`PRAGMA max_page_count = ${pages}`)
  qavdb.define('refused', { id: 'varchar(64)' })
  await expect(qavdb.all('SELECT * FROM refused')).rejects.toThrow('SQLITE_FULL')
  expect(await qavdb.all('SELECT * FROM visits')).toEqual([])
  await expect(qavdb.all('SELECT * FROM flown'), 'nobody has made it').rejects.toThrow('no such table')
})

test('a transaction is done whole or not at all, also on a full phone', async () => {
  qavdb.define('visits', { id: 'varchar(64)' })
  await qavdb.run(insertInto('visits', ['id']), ['kept'])
  const remove = { sql: 'DELETE FROM visits' }
  await expect(qavdb.transaction([remove, { sql: 'INSERT INTO nowhere VALUES (1)' }])).rejects.toThrow('nowhere')

  const pages = await qavdb.count('PRAGMA page_count')
  await qavdb.all(`PRAGMA max_page_count = ${pages + 1}`)
  const rows = Array.from({ length: 2000 }, (_, index) => [`${'x'.repeat(60)}${index}`])
  const full = qavdb.transaction([remove, { sql: insertInto('visits', ['id']), rows }])
  await expect(full).rejects.toThrow('SQLITE_FULL')
  expect(await qavdb.all('SELECT id FROM visits')).toEqual([{ id: 'kept' }])
  await qavdb.run(insertInto('visits', ['id']), ['next'])
})

test('values are never read as SQL, and only plain names are let in', async () => {
  qavdb.define('visits', { id: 'varchar(64)' })
  const id = `'); DROP TABLE visits; --`
  await qavdb.run(insertInto('visits', ['id']), [id])
  expect(await qavdb.count('SELECT count(1) FROM visits WHERE id = ?', [id])).toBe(1)
  await expect(qavdb.run(insertInto('visits', ['id']), ['a', 'b'])).rejects.toThrow('more values')
  for (const name of ['a b', 'a;--', '', '1a']) expect(() => identifier(name)).toThrow()
})

test('an opening that failed is tried again by the next who needs the database', async () => {
  const engine: Engine = { run: async () => {}, all: async () => [{ n: 7 }] }
  const tries = [() => Promise.reject(new Error('in use')), () => Promise.resolve(engine)]
  setEngine(() => tries.shift()!())
  await expect(qavdb.count('SELECT 1')).rejects.toThrow('in use')
  expect(await qavdb.count('SELECT 1')).toBe(7)
})

test('in the shell the statements go to the file that the native screens read too', async () => {
  phone.inShell = () => true
  client.script['Database all'] = [{ id: '1' }]
  const engine = await openEngine('qav')
  await engine.run([{ sql: 'DELETE FROM visits' }])
  expect(await engine.all('SELECT 1')).toEqual([{ id: '1' }])
  expect(client.native).toEqual([
    ['Database', 'open', [{ name: 'qav.db', location: 'default', androidDatabaseImplementation: 2 }]],
    ['Database', 'run', ['qav.db', [{ sql: 'DELETE FROM visits' }]]],
    ['Database', 'all', ['qav.db', 'SELECT 1', []]],
  ])
})
