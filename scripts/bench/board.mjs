import { bareFrames, fresh, panned, untilHome } from './phone.mjs'

export const boardMeasures = [
  ...[
    ['as it opens', 0, 0.9],
    ['with all in view', 3, 1.55],
  ].map(([view, steps, times]) => ({
    name: `panning the board of 10,000 towers, 2,000 problems and 500 people, ${view}, against the bare map library`,
    unit: 'frames a second',
    runs: 3,
    times,
    // the browser shows 60 at most
    enough: 54,
    atLeast: true,
    run: async ({ browser, client, pages }) => ({
      against: await bareFrames(browser, pages, 12_500, 14 - steps),
      figure: await fresh(browser, async page => {
        await crowd(page)
        await untilMenus(page, client)
        await openBoard(page)
        for (let step = 0; step < steps; step++) {
          await page.getByRole('button', { name: '缩小' }).click()
          await page.waitForTimeout(800)
        }
        await page.waitForTimeout(1500)
        return panned(page)
      }),
    }),
  })),
  {
    name: 'what twenty visits of the board leave behind',
    unit: 'timers, listeners and maps',
    runs: 1,
    limit: 0,
    run: ({ browser, client }) =>
      fresh(browser, async page => {
        const remains = await watchRemains(page)
        await untilMenus(page, client)
        // the first visit loads the libraries, which listen once and for all
        await visitBoard(page)
        const before = await remains()
        for (let visit = 0; visit < 20; visit++) await visitBoard(page)
        const after = await remains()
        return { figure: after.reduce((sum, count, at) => sum + Math.max(0, count - before[at]), 0) }
      }),
  },
]

/** The list of all menus of a team leader, on a phone that knows where it is. */
async function untilMenus(page, client) {
  await page.context().grantPermissions(['geolocation'])
  await page.context().setGeolocation({ latitude: 36.66, longitude: 117.05 })
  await untilHome(page, client, 'wangfang')
  await page.evaluate(`goto('indexForMore')`)
}

/** Spreads things evenly, without a pattern, over some 20 km around the phone. */
const spot = at => [116.93 + ((at * 0.7548777) % 1) * 0.24, 36.56 + ((at * 0.5698403) % 1) * 0.2]
const many = (length, make) => Array.from({ length }, (_, at) => make(at))

/** Has the server answer 10,000 towers on 100 lines, 2,000 problems and 500 people. */
async function crowd(page) {
  const lines = many(100, line => ({
    id: `l${line}`,
    lineName: `线路${line}`,
    towers: many(100, at => ({
      id: `l${line}-${at}`,
      towerNo: `${at + 1}`,
      jdgps: 116.93 + line * 0.0024 + Math.sin(at / 9 + line) * 0.002,
      wdgps: 36.56 + at * 0.002,
    })),
  }))
  const dangers = many(2000, at => {
    const [recordJdGps, recordWdGps] = spot(at)
    return { id: `d${at}`, dangerRecordType: `${at % 2}`, recordJdGps, recordWdGps }
  })
  const staff = many(500, at => {
    const [lontitude, latitude] = spot(at + 5000)
    return { id: `p${at}`, empName: `人员${at}`, userType: at % 3, lontitude, latitude }
  })
  const answers = {
    findTowersForNearby: lines,
    getMapDangermark: { status: '0', t: dangers },
    chooseuser: { status: '0', t: staff },
  }
  for (const [name, json] of Object.entries(answers))
    await page.context().route(`**/map/${name}*`, route => route.fulfill({ json }))
}

/** Opens the board from the list of all menus. */
async function openBoard(page) {
  await page.locator('[data-screen=indexForMore]').getByRole('button', { name: '位置看板' }).last().click()
  await page.locator('.map-ground canvas').first().waitFor()
}

/** Opens the board, sets its timers going (a pan, a blink, a replay), and leaves it at once. */
async function visitBoard(page) {
  await openBoard(page)
  await page.evaluate(() => window.maps.push(new WeakRef(document.querySelector('.ol-viewport'))))
  await page.getByRole('button', { name: /在线/ }).click()
  await page.getByRole('dialog').getByText('马国庆').click()
  const track = page.waitForResponse(/xunjianline/)
  await page.getByRole('button', { name: '轨迹', exact: true }).click()
  await track
  await page.locator('[data-screen=position]').getByRole('button', { name: '返回' }).click()
  await page.locator('[data-screen=position]').waitFor({ state: 'detached' })
}

/** Has to run before the client loads. Answers a function that counts the timers, listeners and maps that are alive. */
async function watchRemains(page) {
  await page.addInitScript(() => {
    window.maps = []
    const timers = new Set()
    window.timers = timers
    const { setTimeout, setInterval, clearTimeout } = window
    function note(id) {
      timers.add(id)
      return id
    }
    window.setInterval = (...args) => note(setInterval(...args))
    window.setTimeout = (work, ...rest) => {
      function run(...args) {
        timers.delete(id)
        work(...args)
      }
      const id = note(setTimeout(run, ...rest))
      return id
    }
    window.clearTimeout = id => {
      timers.delete(id)
      clearTimeout(id)
    }
    window.clearInterval = window.clearTimeout
  })
  const devtools = await page.context().newCDPSession(page)
  return async () => {
    // a toast may still be on its way out
    await page.waitForTimeout(3000)
    for (let run = 0; run < 3; run++) await devtools.send('HeapProfiler.collectGarbage')
    const { jsEventListeners } = await devtools.send('Memory.getDOMCounters')
    const timersAndMaps = await page.evaluate(() => [window.timers.size, window.maps.filter(map => map.deref()).length])
    return [jsEventListeners, ...timersAndMaps]
  }
}
