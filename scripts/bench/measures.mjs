import { once } from 'node:events'
import { createServer } from 'node:http'
import { login } from '../../test/browserPhone.ts'
import { boardMeasures } from './board.mjs'
import { bareFrames, fresh, onBarePage, panned, untilHome } from './phone.mjs'

/**
 * What is measured, at least `runs` times. `run` is given the browser, the address of the client with its stand-in
 * servers, and that of the pages in `pages/`, each in a folder of its name. It answers the `figure`, and what that is
 * held `against` when the limit is so many `times` that. A limit that does not depend on the machine is given as
 * `limit`; `atLeast` says that more is better, however much is `enough`, and `slowed` that the processor is slowed on
 * purpose.
 */
export const measures = [
  {
    name: 'the login takes input (slowed processor), against a bare form',
    unit: 'ms',
    runs: 41,
    slowed: true,
    times: 1.2,
    run: async ({ browser, client, pages }) => ({
      figure: await untilInput(browser, client),
      against: await untilInput(browser, `${pages}/login/login.html`),
    }),
  },
  {
    name: 'compressed bytes until the login takes input',
    unit: 'KB',
    runs: 1,
    limit: 48,
    run: ({ browser, client }) =>
      fresh(browser, async page => {
        const ready = await untilReady(page, client)
        return { figure: await askedFor(page, ready) }
      }),
  },
  {
    name: 'compressed bytes of code and styles until the home shows its menus',
    unit: 'KB',
    runs: 3,
    limit: 170,
    run: ({ browser, client }) =>
      fresh(browser, async page => {
        await page.goto(client)
        await noteWhenThere(page, '日常巡视')
        await login(page, 'liwei')
        const shown = await (await page.waitForFunction('window.there')).jsonValue()
        return { figure: await askedFor(page, shown, '\\.(js|css)$') }
      }),
  },
  {
    name: 'a list screen from the tap to its rows, without the request, against a bare list',
    unit: 'ms',
    runs: 11,
    times: 3,
    run: async ({ browser, client, pages }) => ({
      figure: await fresh(browser, async page => {
        await untilHome(page, client)
        return page.evaluate(openList)
      }),
      against: await onBarePage(browser, pages, page => page.evaluate('list()')),
    }),
  },
  {
    name: 'a report of 500 rows with its chart, from its answer, against a bare table and chart',
    unit: 'ms',
    runs: 11,
    times: 0.75,
    async run({ browser, client, pages }) {
      const list = Array.from({ length: 500 }, (_, at) => ({ officeName: `输电运维第${at + 1}班`, percent: at % 101 }))
      const figure = await fresh(browser, async page => {
        await page.context().route('**/whTaskMonthOfficeCompleteList*', route => route.fulfill({ json: { list } }))
        await untilHome(page, client)
        return page.evaluate(openReport)
      })
      return { figure, against: await onBarePage(browser, pages, page => page.evaluate(rows => report(rows), list)) }
    },
  },
  {
    name: 'bytes of the chart library before a report has a chart',
    unit: 'KB',
    runs: 1,
    limit: 0,
    run: ({ browser, client }) =>
      fresh(browser, async page => {
        const fetched = []
        page.on('request', request => /echarts/.test(request.url()) && fetched.push(request))
        await untilHome(page, client)
        await page.evaluate(`goto('monthReport_jiancha')`)
        await page.locator('table').waitFor()
        const bodies = await Promise.all(fetched.map(async request => (await request.response()).body()))
        await page.evaluate(`goto('monthReport')`)
        await page.locator('[data-screen=monthReport] canvas').waitFor()
        if (!fetched.length) throw new Error('the chart library has another name than this measure looks for')
        return { figure: Buffer.concat(bodies).length / 1024 }
      }),
  },
  {
    name: 'a track of 50,000 points, from the tap until it is drawn, against the bare map library',
    unit: 'ms',
    runs: 11,
    times: 1.25,
    async run({ browser, client, pages }) {
      // a point every two metres, winding to and fro, so that most of them are in view
      const pointList = Array.from({ length: 50_000 }, (_, at) => ({
        lntGps: (117.05 + Math.sin(at / 450) * 0.01).toFixed(7),
        latGps: (36.66 - at * 4e-7 + Math.sin(at / 7) * 3e-5).toFixed(7),
      }))
      // from a server: handed over by the test tool, so large an answer takes longer than the client does
      const body = JSON.stringify({ pointList })
      const server = createServer((_, reply) => reply.end(body)).listen(0, '127.0.0.1')
      await once(server, 'listening')
      const url = `http://127.0.0.1:${server.address().port}`
      const answering = page => page.context().route('**/getGuijiPointByGuijiId*', route => route.continue({ url }))
      const figure = await fresh(browser, async page => {
        await answering(page)
        await untilHome(page, client)
        return page.evaluate(openTrack)
      })
      const against = await onBarePage(browser, pages, async page => {
        await answering(page)
        return page.evaluate(`track('/getGuijiPointByGuijiId')`)
      })
      server.close()
      return { figure, against }
    },
  },
  {
    name: 'storing 100,000 downloaded towers, against the fastest bare way',
    unit: 'ms',
    runs: 7,
    times: 1.22,
    // each on a phone of its own: an engine that has done it once is faster the second time
    run: async ({ browser, pages }) => ({
      figure: await onTowersPage(browser, pages, page => page.evaluate('client().then(({ took }) => took)')),
      against: await onTowersPage(browser, pages, page => page.evaluate('bare()')),
    }),
  },
  {
    name: 'the longest that the page is held while 100,000 towers are stored, against handing them over at once',
    unit: 'ms',
    runs: 7,
    times: 0.12,
    run: withTowers(async (page, { held }) => ({ figure: held, against: await page.evaluate('handOver()') })),
  },
  {
    name: 'the towers near a position, out of 100,000, against the bare question to the database',
    unit: 'ms',
    runs: 7,
    times: 0.2,
    run: withTowers(async page => ({
      figure: await page.evaluate('nearby()'),
      against: await page.evaluate('askedBare()'),
    })),
  },
  ...boardMeasures,
  {
    name: 'panning a map of 10,000 towers, against the bare map library',
    unit: 'frames a second',
    runs: 5,
    times: 0.9,
    atLeast: true,
    run: async ({ browser, pages }) => ({
      figure: await fresh(browser, async page => {
        await page.goto(`${pages}/map/map.html`)
        await page.locator('.map-ground canvas').first().waitFor()
        await page.waitForTimeout(1500)
        return panned(page)
      }),
      against: await bareFrames(browser, pages, 10_000, 10),
    }),
  },
]

const onTowersPage = (browser, pages, work) =>
  fresh(browser, async page => {
    await page.goto(`${pages}/towers/towers.html`)
    await page.waitForFunction('window.bare')
    return work(page)
  })
/** A measure on a phone that has just downloaded the towers; it is given the page, and how that went. */
function withTowers(measure) {
  return ({ browser, pages }) =>
    onTowersPage(browser, pages, async page => measure(page, await page.evaluate('client()')))
}

/** The time from opening the address until the name can be typed. */
async function untilReady(page, address) {
  await page.addInitScript(() => {
    // as soon as it is there, and not in the next frame: those come every 16 ms
    const watcher = new MutationObserver(() => {
      const field = document.querySelector('input[name=username]')
      field?.focus()
      if (!field || document.activeElement !== field) return
      watcher.disconnect()
      window.ready = performance.now()
    })
    watcher.observe(document, { childList: true, subtree: true })
  })
  await page.goto(address)
  return (await page.waitForFunction('window.ready')).jsonValue()
}
/** The same on a processor four times as slow. */
const untilInput = (browser, address) =>
  fresh(browser, async page => {
    const devtools = await page.context().newCDPSession(page)
    await devtools.send('Emulation.setCPUThrottlingRate', { rate: 4 })
    return untilReady(page, address)
  })

/** Notes in `window.there` when a text has come into the page: to the moment, as more is asked for right after it. */
const noteWhenThere = (page, text) =>
  page.evaluate(text => {
    const watcher = new MutationObserver(() => {
      if (!document.body.textContent.includes(text)) return
      watcher.disconnect()
      window.there = performance.now()
    })
    watcher.observe(document.body, { childList: true, subtree: true, characterData: true })
  }, text)

/** The compressed kilobytes that the page has asked for until a moment. What comes later, the user does not wait for. */
const askedFor = (page, until, addresses = '') =>
  page.evaluate(
    ([until, addresses]) => {
      const files = ['navigation', 'resource'].flatMap(kind => performance.getEntriesByType(kind))
      const counted = files.filter(({ startTime, name }) => startTime < until && name.match(addresses))
      return counted.reduce((sum, { encodedBodySize }) => sum + encodedBodySize, 0) / 1024
    },
    [until, addresses],
  )

/** Runs in the page: opens the list of pending signatures as a tap in the menu does, until its rows are drawn. */
async function openList() {
  const start = performance.now()
  window.goto('signList')
  await new Promise(resolve => {
    const rows = new MutationObserver(() => {
      if (document.querySelector('[data-screen=signList]')?.textContent.includes('申请')) resolve(rows.disconnect())
    })
    rows.observe(document.body, { childList: true, subtree: true })
  })
  await new Promise(requestAnimationFrame)
  const end = performance.now()
  // the browser notes a request a moment after its answer
  await new Promise(resolve => setTimeout(resolve, 100))
  const request = performance
    .getEntriesByType('resource')
    .find(({ name, startTime }) => name.endsWith('/flowSign/signList') && startTime > start)
  return end - start - request.duration
}

/**
 * Runs in the page: from the answer of the plan report until its table and chart are drawn, the chart library's loading
 * included.
 */
async function openReport() {
  window.goto('monthReport')
  const isDrawn = part => document.querySelector(`[data-screen=monthReport] ${part}`)
  while (!isDrawn('tbody tr') || !isDrawn('canvas')) await new Promise(requestAnimationFrame)
  await new Promise(requestAnimationFrame)
  const end = performance.now()
  return (
    end - performance.getEntriesByType('resource').find(({ name }) => name.includes('OfficeCompleteList')).responseEnd
  )
}

/** Runs in the page: from the tap until the track's green is on the map, the map library's loading included. */
async function openTrack() {
  const start = performance.now()
  window.goto('guijishow', { root_guijiTower: { id: 'l-qd-003' } })
  function hasLine(canvas) {
    const { data } = canvas.getContext('2d').getImageData(canvas.width >> 2, 0, 1, canvas.height)
    return data.some((red, at) => at % 4 === 0 && red === 0x08 && data[at + 1] === 0xbd)
  }
  while (![...document.querySelectorAll('[data-screen=guijishow] canvas')].some(hasLine))
    await new Promise(requestAnimationFrame)
  return performance.now() - start
}
