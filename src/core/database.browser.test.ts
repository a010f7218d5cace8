import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { loginDataCame } from '../../test/browserDownloads'
import { demoUrl, login, openPhone } from '../../test/e2e/browser'

const today = new Date().toLocaleDateString('sv')
const task = (id: string) => ({ id, userId: 'u-liwei', optime: today, towerId: 'l-tq-001' })

/** How many tasks of today the phone has stored when it next asks for them: the client tells the server. */
async function storedWhenAsked(page: Page) {
  const asked = await page.waitForRequest(request => request.url().includes('findTaskDataList'))
  return Number(new URL(asked.url()).searchParams.get('counts'))
}
/** Returns to the app, which refreshes the tasks of today, and answers how many of them the phone had stored before. */
async function refreshTasks(page: Page, tasks = ['a', 'b', 'c'].map(task)) {
  await page.route('**/offline/findTaskDataList*', route =>
    route.fulfill({ json: { status: '1', t: { list: tasks } } }),
  )
  const stored = storedWhenAsked(page)
  await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')))
  await stored
  // the rows are written after the answer; where there are too many for the phone, never
  if (tasks.length < 1000)
    await page.waitForFunction(
      `qavdb.count('SELECT count(1) FROM WH_TASK_DAY').then(count => count === ${tasks.length})`,
    )
  return stored
}
/** The login fetches the demo's tasks, and the towers. */
async function loginWithTasks(page: Page) {
  await login(page, 'liwei')
  await loginDataCame(page)
}
async function reopen(page: Page) {
  await page.goto(demoUrl())
  await page.locator('[data-screen=index]').waitFor()
}

test('what the phone has stored survives a restart, and a second page that cannot have it', async () => {
  const page = await openPhone()
  await loginWithTasks(page)
  expect(await refreshTasks(page)).toBeGreaterThan(3)
  await page.reload()
  await page.locator('[data-screen=index]').waitFor()
  expect(await refreshTasks(page)).toBe(3)

  const second = await page.context().newPage()
  await reopen(second)
  await second.getByText('无法打开本地数据库(可能已在其他页面打开)').waitFor()
  await second.close()
  await reopen(page)
  expect(await refreshTasks(page)).toBe(3)
})

test('an app that was closed while it made the files for its database has room for it the next time', async () => {
  const page = await openPhone()
  await page.evaluate(async () => {
    const root = await navigator.storage.getDirectory()
    const pool = await root.getDirectoryHandle('.qav', { create: true })
    await (await pool.getDirectoryHandle('.opaque', { create: true })).getFileHandle('first', { create: true })
  })
  await loginWithTasks(page)
  expect(await refreshTasks(page)).toBeGreaterThan(3)
})

test('a phone that is full keeps what it has', async () => {
  const page = await openPhone()
  await loginWithTasks(page)
  // on a busy machine the first rows may not be written when the page is closed
  const stored = () => refreshTasks(page).finally(() => reopen(page))
  await expect.poll(stored).toBe(3)
  const quota = await page.context().newCDPSession(page)
  const origin = demoUrl()
  // room enough to open the database, and too little for the new rows
  const { usage = 0 } = await page.evaluate(() => navigator.storage.estimate())
  await quota.send('Storage.overrideQuotaForOrigin', { origin, quotaSize: usage + 2_000_000 })
  const failed = page.waitForEvent('console', message => message.text().includes('SQLITE_IOERR'))
  await refreshTasks(
    page,
    Array.from({ length: 30_000 }, (_, index) => task(`${'x'.repeat(60)}${index}`)),
  )
  await failed
  await quota.send('Storage.overrideQuotaForOrigin', { origin })
  await reopen(page)
  expect(await refreshTasks(page)).toBe(3)
})

test('a database whose worker has failed is opened again by the next who needs it', async () => {
  const page = await openPhone()
  await loginWithTasks(page)
  await refreshTasks(page)
  const worker = page.workers().find(one => one.url().includes('sqliteWorker'))!
  const ended = worker.waitForEvent('close')
  await worker.evaluate(`void setTimeout('throw new Error("out of memory")')`)
  await ended
  expect(await page.evaluate(`qavdb.count('SELECT count(1) FROM WH_TASK_DAY')`)).toBe(3)
})

test('a damaged database is kept aside, and the client goes on with a new one', async () => {
  const page = await openPhone()
  await loginWithTasks(page)
  await refreshTasks(page)
  // a page without the client, so that nobody holds the files
  await page.goto(`${demoUrl()}/installation.json`)
  const damaged = await page.evaluate(async () => {
    const pool = await (
      await (await navigator.storage.getDirectory()).getDirectoryHandle('.qav')
    ).getDirectoryHandle('.opaque')
    const names: string[] = []
    for await (const [name, handle] of pool as unknown as AsyncIterable<[string, FileSystemFileHandle]>) {
      const content = await (await handle.getFile()).text()
      if (!content.startsWith('/qav.db\0')) continue
      const file = await handle.createWritable({ keepExistingData: true })
      await file.write({ type: 'write', position: 4096, data: 'no database any more' })
      await file.close()
      names.push(name)
    }
    return names.length
  })
  expect(damaged).toBe(1)

  // the start itself fetches the tasks again: only its own request still finds none
  const storedAtStart = storedWhenAsked(page)
  await reopen(page)
  await page.getByText('本地数据库已损坏，已保留原文件并新建数据库').waitFor()
  expect(await storedAtStart).toBe(0)
  await refreshTasks(page)
  await reopen(page)
  expect(await refreshTasks(page)).toBe(3)
  const kept = await page.evaluate(async () => {
    const files: string[] = []
    for await (const [name, handle] of (await navigator.storage.getDirectory()) as unknown as AsyncIterable<
      [string, FileSystemFileHandle]
    >)
      if (name.startsWith('qav-damaged-')) files.push(await (await handle.getFile()).text())
    return files
  })
  expect(kept).toEqual([expect.stringContaining('no database any more')])
  expect(kept[0]).toContain('WH_TASK_DAY')
})
