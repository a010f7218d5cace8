// Downloads 100,000 towers as the client does, and stores the same rows the bare way on the same database build.
import { context } from '@/core/context'
import { qavdb } from '@/core/database'
import { transports } from '@/core/transports'
import { storedTowersNear } from '@/domain/local/towers'
import { downloading } from '@/kit/download/download'
import { downloadTowers } from '@/modules/offline/downloads/requests'

/** 500 lines that cross a region of 100 km by 100 km. */
function tower(index: number) {
  const [line, order] = [Math.floor(index / 200), (index % 200) + 1]
  const [x, y] = [116.5 + (line % 25) * 0.02 + order * 0.003, 36.2 + line * 0.0016 + order * 0.001]
  const degrees = (value: number) => value.toFixed(6)
  return {
    id: crypto.randomUUID().replaceAll('-', ''),
    towerName: `500kV泰泉${line}线${order}号杆塔`,
    towerNo: String(order),
    orders: order,
    lineId: `line-${line}`,
    lineName: `500kV泰泉${line}线`,
    lineStatus: '1',
    voltageGrade: '500',
    voltageGradeStr: '500kV',
    towerProp: '1',
    towerPropStr: '直线',
    ttshFlag: '0',
    ttshIds: '',
    companyId: 'company-1',
    pylonHeight: '42',
    jdgps: degrees(x),
    wdgps: degrees(y),
    longitudeGb: degrees(x + 0.006),
    latitudeGb: degrees(y + 0.001),
    longitudeBaidu: degrees(x + 0.012),
    latitudeBaidu: degrees(y + 0.007),
  }
}
/** Where those members go, in their order. */
const columns = `id, tower_name, tower_no, order_num, line_id, line_name, line_status, voltage_grade, voltageGradeStr,
  towerProp, towerPropStr, ttshFlag, ttshIds, company_id, pylon_height, longitude_gps, latitude_gps, longitude_gb,
  latitude_gb, longitude_baidu, latitude_baidu, unitid, user_id`
const answer = JSON.stringify(Array.from({ length: 100_000 }, (_, index) => tower(index)))
transports.web = async () => ({ status: 200, text: answer })
Object.assign(context, { serverUrl: location.origin, user: { id: 'user-1' } })

/** The time from the parsed answer to the last row, and the longest that the page's thread was held in it. */
async function client() {
  await qavdb.ready()
  let [start, beat, held] = [0, 0, 0]
  const { parse } = JSON
  JSON.parse = text => {
    const value = parse(text)
    if (text.length === answer.length) start = beat = performance.now()
    return value
  }
  const heart = setInterval(() => {
    if (start) held = Math.max(held, performance.now() - beat)
    beat = performance.now()
  }, 5)
  await downloading(run => downloadTowers('unit-1', run))
  const took = performance.now() - start
  await new Promise(resolve => setTimeout(resolve, 10))
  clearInterval(heart)
  if ((await qavdb.count('SELECT count(1) FROM bas_c_tower')) !== 100_000) throw new Error('towers are missing')
  return { took, held }
}

/** The slowest of five searches, in the thick of the lines. */
async function nearby() {
  let slowest = 0
  for (const at of middle) {
    const start = performance.now()
    const found = await storedTowersNear(at)
    slowest = Math.max(slowest, performance.now() - start)
    if (!found.length) throw new Error('no tower is near')
  }
  return slowest
}

const middle = [0, 1, 2, 3, 4].map(step => ({ lontitude: 116.9 + step * 0.05, latitude: 36.5 + step * 0.07 }))
/** The same search as one bare question. */
async function askedBare() {
  let slowest = 0
  for (const { lontitude, latitude } of middle) {
    const start = performance.now()
    const found = await qavdb.all(
      'SELECT * FROM bas_c_tower WHERE latitude_gps BETWEEN ? AND ? AND abs(longitude_gps - ?) < 0.05',
      [(latitude - 0.05).toFixed(6), (latitude + 0.05).toFixed(6), lontitude],
    )
    slowest = Math.max(slowest, performance.now() - start)
    if (!found.length) throw new Error('no tower is near')
  }
  return slowest
}
/** How long the page is held by handing all rows to a worker in one go. */
function handOver() {
  const rows = JSON.parse(answer) as object[]
  const worker = new Worker(URL.createObjectURL(new Blob([''])))
  const start = performance.now()
  worker.postMessage(rows.map(row => [...Object.values(row), 'unit-1', 'user-1']))
  return performance.now() - start
}

/** The same rows the bare way, on a new file with the client's own table and indexes. */
async function bare() {
  const statements = await qavdb.all(`SELECT sql FROM sqlite_master WHERE tbl_name = 'bas_c_tower' ORDER BY rowid`)
  const [table, ...indexes] = statements.map(row => row.sql)
  const rows = (JSON.parse(answer) as object[]).map(row => [...Object.values(row), 'unit-1', 'user-1'])
  const worker = new Worker(new URL('./bareLoop.ts', import.meta.url), { type: 'module' })
  worker.postMessage({ table, indexes, columns, rows })
  return new Promise<number>(resolve => (worker.onmessage = ({ data }) => resolve(data)))
}
Object.assign(window, { client, nearby, askedBare, handOver, bare })
