// Takes pictures of screens as a phone shows them, straight from the sources:
//   node scripts/look.mjs out.png qianDao signList patrol
//     states, or all of a folder of src/modules, each opened by its sample; several make a contact sheet
//   node scripts/look.mjs out.png --as liwei --open signList --tap 待签名 --type 请输入姓名=李伟 --shot a.png --wait 500
//     steps, in the order given; `--open name '{"item":"x"}'` gives the parameters, `--run` runs a script in the page
// --as names who is logged in ("nobody" shows the login), --city the deployment, --on the address of a running client.
import { writeFileSync } from 'node:fs'
import { findBrowser, readTypeScript } from './setup.mjs'

await readTypeScript()
const { atRest, backHome, launch, login, newPhone, openState } = await import('../test/browserPhone.ts')
const states = await (await import('../test/states.ts')).allStates()

const [out, ...words] = process.argv.slice(2)
const named = []
const steps = []
for (const word of words) {
  if (word.startsWith('--')) steps.push([word.slice(2)])
  // what follows a step is its argument
  else (steps.at(-1) ?? named).push(word)
}
const option = name => steps.find(([key]) => key === name)?.[1]
const sampleOf = name => states.find(state => state.name === name)
function statesCalled(word) {
  const found = sampleOf(word) ? [sampleOf(word)] : states.filter(({ folder }) => `${folder}/`.startsWith(`${word}/`))
  if (!found.length) throw new Error(`no state and no folder ${word}`)
  return found
}
const wanted = named.flatMap(statesCalled)

async function client() {
  if (!option('on')) return (await import('./devServer.ts')).serveSources(0, 'error')
  // a running demo began with the same world
  await import('../demo/index.ts')
  return { url: option('on'), world: (await import('../demo/world.ts')).makeWorld() }
}
const [{ url, world }, browser] = await Promise.all([client(), launch(findBrowser())])

const phones = new Map()
async function phoneOf(usual) {
  const person = option('as') ?? usual
  if (phones.has(person)) return phones.get(person)
  const page = await newPhone(browser)
  phones.set(person, page)
  page.on('console', message => {
    const worth = /error|warn/.test(message.type()) && !message.text().includes('ERR_NAME_NOT_RESOLVED')
    if (worth) console.log(`console: ${message.text()}`)
  })
  page.on('pageerror', error => console.log(`error: ${error.message}`))
  await page.goto(url, { timeout: 60_000 })
  if (person !== 'nobody') await login(page, person, option('city'))
  await atRest(page)
  return page
}

/** Goes through the steps, and answers the picture of what is shown then. */
async function afterSteps(page) {
  for (const [kind, first, second] of steps) {
    if (kind === 'open' && !second) await sampleOf(first)?.prepare(page, world)
    if (kind === 'open') await openState(page, first, second ? JSON.parse(second) : sampleOf(first)?.params(world))
    if (kind === 'tap') await page.getByText(first).locator('visible=true').last().click()
    if (kind === 'type') {
      const [placeholder, ...text] = first.split('=')
      await page.getByPlaceholder(placeholder).last().fill(text.join('='))
    }
    if (kind === 'run') await page.evaluate(first)
    if (kind === 'shot') await page.screenshot({ path: first })
    if (kind === 'wait') await page.waitForTimeout(Number(first))
    await atRest(page, 5000)
  }
  return page.screenshot({ animations: 'disabled' })
}

async function contactSheet(pictures) {
  const page = await browser.newPage({ viewport: { width: Math.min(pictures.length, 5) * 398, height: 100 } })
  const figure = (picture, at) =>
    `<figure style="margin:4px;width:390px">${wanted[at].name}<img src="data:image/png;base64,${picture.toString('base64')}"></figure>`
  const style = 'margin:0;display:flex;flex-wrap:wrap;background:#333;color:#fff;font:18px sans-serif'
  await page.setContent(`<body style="${style}">${pictures.map(figure).join('')}`)
  return page.screenshot({ fullPage: true })
}

try {
  const pictures = []
  for (const { name, as, params, prepare } of wanted) {
    const page = await phoneOf(as)
    await backHome(page)
    await prepare(page, world)
    await openState(page, name, params(world))
    await atRest(page)
    pictures.push(await afterSteps(page))
  }
  if (!wanted.length) pictures.push(await afterSteps(await phoneOf(sampleOf(option('open'))?.as ?? 'liwei')))
  writeFileSync(out, pictures.length > 1 ? await contactSheet(pictures) : pictures[0])
} finally {
  await browser.close()
}
process.exit()
