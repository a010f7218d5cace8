import { execFileSync } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { serve } from '../../demo/server'
import { login, openState, site, startPhone } from '../../test/browserPhone'

test('what was typed just before the phone ended the client is there at the next start', async () => {
  const demo = await serve(site, 0)
  const folder = mkdtempSync(join(tmpdir(), 'killed-'))
  onTestFinished(() => {
    demo.close()
    demo.server.closeAllConnections()
    rmSync(folder, { recursive: true, force: true })
  })
  const first = await startPhone(folder, { serviceWorkers: 'block' })
  await first.goto(demo.url)
  await login(first, 'liwei')
  await openState(first, 'defectsUpgradesReport')
  const words = first.locator('[data-screen=defectsUpgradesReport] textarea').first()
  // the browser writes the first of them down soon, and the next ones late
  for (let word = 1; word <= 20; word++) await words.fill(`绝缘子破损${word}片`)
  const copied = `new Promise(done => {
    const opening = indexedDB.open('locals')
    opening.onsuccess = () => {
      const all = opening.result.transaction('writes').objectStore('writes').getAll()
      all.onsuccess = () => { opening.result.close(); done(JSON.stringify(all.result)) }
    }
  })`
  await expect.poll(() => first.evaluate(copied)).toContain('绝缘子破损20片')
  execFileSync('pkill', ['-9', '-f', folder])

  const second = await startPhone(folder, { serviceWorkers: 'block' })
  await second.goto(demo.url)
  // the browser may not have written down either that he is logged in
  const home = second.locator('[data-screen^=index]')
  await home.or(second.getByPlaceholder('请输入密码')).first().waitFor()
  if (!(await home.count())) await login(second, 'liwei')
  await openState(second, 'defectsUpgradesReport')
  await second.getByText('已恢复上次未提交的内容').waitFor()
  expect(await second.locator('[data-screen=defectsUpgradesReport] textarea').first().inputValue()).toBe(
    '绝缘子破损20片',
  )
  await second.context().close()
})
