import sqlite3InitModule from '@sqlite.org/sqlite-wasm'

const database = sqlite3InitModule().then(async sqlite3 => {
  const { OpfsSAHPoolDb } = await sqlite3.installOpfsSAHPoolVfs({ name: 'bare' })
  return new OpfsSAHPoolDb('/bare.db')
})
onmessage = async ({ data: { columns, rows } }) => {
  const db = await database
  db.exec(`DROP TABLE IF EXISTS bas_c_tower; CREATE TABLE bas_c_tower (${columns.join()})`)
  const start = performance.now()
  db.exec('BEGIN')
  const insert = db.prepare(`INSERT INTO bas_c_tower VALUES (${columns.map(() => '?').join()})`)
  for (const row of rows) insert.bind(row).stepReset()
  insert.finalize()
  db.exec('COMMIT')
  postMessage(performance.now() - start)
}
