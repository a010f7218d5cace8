// Stores 100,000 towers as the client does, and the same values in a bare loop on the same database build.
import { qavdb, type Value } from '@/core/database'
import { storeTowers } from '@/domain/local/towers'

const towers = Array.from({ length: 100_000 }, (_, index) => ({
  id: `tower-${index}`,
  towerName: `500kV泰泉I线${index}号杆塔`,
  towerNo: String(index),
  lineId: `line-${index % 500}`,
  lineName: '500kV泰泉I线',
  voltageGrade: '500',
  towerProp: '0',
  ttshFlag: '0',
  ttshIds: '',
  companyId: 'company-1',
  jdgps: String(117 + index / 1e5),
  wdgps: String(36 + index / 1e5),
  longitudeGb: String(117 + index / 1e5),
  latitudeGb: String(36 + index / 1e5),
  longitudeBaidu: String(117 + index / 1e5),
  latitudeBaidu: String(36 + index / 1e5),
  orders: index,
}))

async function client() {
  await qavdb.run('DELETE FROM bas_c_tower')
  const start = performance.now()
  await storeTowers('unit-1', towers)
  return performance.now() - start
}

const worker = new Worker(new URL('./bareLoop.ts', import.meta.url), { type: 'module' })
async function bare() {
  const columns = (await qavdb.all('PRAGMA table_info(bas_c_tower)')).map(column => `${column.name} ${column.type}`)
  const rows = (await qavdb.all('SELECT * FROM bas_c_tower')).map(row => Object.values(row) as Value[])
  worker.postMessage({ columns, rows })
  return new Promise<number>(resolve => (worker.onmessage = ({ data }) => resolve(data)))
}
Object.assign(window, { client, bare })
