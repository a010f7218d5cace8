import type { Page } from 'playwright-core'
import { atRest, backHome, openState } from './browserPhone'
import type { Rows } from './samples'

const offers: [state: string, params?: object][] = [
  ['offLineData'],
  ['offJgbData'],
  ['xunshiPlan_offline', { item: '1' }],
  ['xunshiPlan_offline', { item: '2' }],
  ['jsjdPlan_offline'],
]
const filled = new WeakSet<Page>()

/** Downloads all that the demo offers to whoever is logged in, through the screens; once for a phone. */
export async function downloadAll(page: Page) {
  if (filled.has(page)) return
  filled.add(page)
  await openState(page, 'offLine')
  for (const name of ['同塔数据', '基础数据', '无人机参数', '故障巡视单']) {
    await page.getByRole('region', { name }).getByRole('button').click()
    await confirmAll(page)
  }
  await backHome(page)
  for (const [state, params] of offers) {
    await openState(page, state, params)
    await page.getByRole('tab', { name: '可下载' }).click()
    await atRest(page)
    const buttons = page.locator('.row-actions button')
    for (const [index, label] of (await buttons.allInnerTexts()).entries()) {
      if (label.trim() !== '下载') continue
      await buttons.nth(index).click()
      await confirmAll(page)
    }
    await backHome(page)
  }
}
async function confirmAll(page: Page) {
  const yes = page.getByRole('button', { name: '确定', exact: true })
  await atRest(page)
  while (await yes.count()) {
    await yes.click()
    await atRest(page)
  }
}

/** Waits until all that a login downloads by itself is on the phone. */
export const loginDataCame = (page: Page) =>
  page.waitForFunction(
    `localStorage.local_checkedTable_flag && qavdb.count("SELECT count(1) FROM offline_part WHERE part = 'riskLibrary'")`,
  )

/** Writes rows straight into the phone's databases, as the user's: by their `account`, or by the note of a track. */
export async function putRows(page: Page, tables: Rows) {
  if (!Object.keys(tables).length) return
  await page.waitForFunction(`localStorage.local_checkedTable_flag && window.qavdb`)
  await page.evaluate(`(async () => {
    for (const [table, rows] of Object.entries(${JSON.stringify(tables)})) {
      const db = table.startsWith('olvu_flight_') ? uavdb : qavdb
      const owned = (await db.all('PRAGMA table_info(' + table + ')')).some(column => column.name === 'account')
      if (table === 'BAS_C_MAP_PLACEMARK')
        localStorage.track_accounts = JSON.stringify(Object.fromEntries(rows.map(({ id }) => [id, account()])))
      for (const given of rows) {
        const row = owned ? { account: account(), ...given } : given
        const columns = Object.keys(row)
        await db.run('INSERT INTO ' + table + ' (' + columns + ') VALUES (' + columns.map(() => '?') + ')', Object.values(row))
      }
    }
  })()`)
}
