import { login } from '../../test/browserPhone.ts'

/** Drags the map about for a second and a half, and counts the frames that are shown meanwhile. */
export async function panned(page) {
  await page.mouse.move(195, 420)
  await page.mouse.down()
  await page.evaluate(() => {
    window.frames = []
    function count(time) {
      window.frames.push(time)
      requestAnimationFrame(count)
    }
    requestAnimationFrame(count)
  })
  for (let step = 0; step < 90; step++) {
    await page.mouse.move(195 + Math.sin(step / 12) * 150, 420 + Math.sin(step / 20) * 250)
    await page.waitForTimeout(12)
  }
  const frames = await page.evaluate(() => window.frames)
  await page.mouse.up()
  return ((frames.length - 1) * 1000) / (frames.at(-1) - frames[0])
}

/** A phone that has never seen the client. */
export async function fresh(browser, work) {
  const context = await browser.newContext({
    viewport: { width: 390, height: 844 },
    locale: 'zh-CN',
    serviceWorkers: 'block',
  })
  try {
    return await work(await context.newPage())
  } finally {
    await context.close()
  }
}

/** A page on which the client's libraries do the same work with the least code. */
export const onBarePage = (browser, pages, work) =>
  fresh(browser, async page => {
    await page.goto(`${pages}/bare/bare.html`)
    await page.waitForFunction('window.list')
    return work(page)
  })
export const bareFrames = (browser, pages, count, zoom) =>
  onBarePage(browser, pages, async page => {
    await page.evaluate(`towers(${count}, ${zoom})`)
    await page.waitForTimeout(1500)
    return panned(page)
  })

export async function untilHome(page, client, who = 'liwei') {
  await page.goto(client)
  await login(page, who)
  // the home's own loading is not what is measured
  await page.waitForTimeout(1500)
}
