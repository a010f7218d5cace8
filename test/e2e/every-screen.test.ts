import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Browser, Page } from 'playwright-core'
import { afterAll, beforeAll, test } from 'vitest'
import { serve } from '../../demo/server'
import { atRest, backHome, launch, login, newPhone, openState, site } from '../browserPhone'
import { allStates, type Opening } from '../states'
import { isTypedInto, typeInto } from './typing'
import { type Move, watchMoves, weakLine } from './weakLine'

const titlesFile = join(import.meta.dirname, '../titles.json')
/** A round is one login and a few states of that person, on a demo of its own; several run side by side. */
const statesInRound = 40
/** `npm test -- modules/ledger` opens those of that folder only. */
const folders = process.env.SCREENS?.split(',') ?? ['modules']
const states = (await allStates()).filter(({ folder }) =>
  folders.some(wanted => `modules/${folder}/`.startsWith(`${wanted}/`)),
)
const rounds: Opening[][] = []
for (const person of new Set(states.map(state => state.as))) {
  const ofPerson = states.filter(state => state.as === person)
  while (ofPerson.length) rounds.push(ofPerson.splice(0, statesInRound))
}

/** Which answers come late, and what they leave out, is another thing in each run: SEED=7 repeats the run of seed 7. */
const seed = Number(process.env.SEED) || 1 + (Date.now() % 9999)

let browser: Browser
beforeAll(async () => {
  browser = await launch()
})
afterAll(() => browser.close())

/** The title that stands on each screen, without its day or month: `npm run where` finds it by that. */
const titles: Record<string, string> = JSON.parse(readFileSync(titlesFile, 'utf8'))
afterAll(() => {
  const sorted = Object.entries(titles).sort(([one], [other]) => (one < other ? -1 : 1))
  if (!process.env.CI) writeFileSync(titlesFile, `${JSON.stringify(Object.fromEntries(sorted), null, 2)}\n`)
})

/** Runs in the page: what is wrong with the screen on top. */
function flaws(name: string) {
  const top = [...document.querySelectorAll<HTMLElement>('[data-screen]')].at(-1)!
  if (top.dataset.screen !== name) return [`shows ${top.dataset.screen}`]
  const typed = [...top.querySelectorAll<HTMLInputElement>('input, textarea')].map(field => field.value)
  const lines = [...document.body.innerText.split('\n'), ...typed]
  const raw = lines.filter(line => /undefined|NaN|\bnull\b|\[object Object\]/.test(line)).map(line => `says "${line}"`)
  return top.querySelector('h1')?.textContent?.trim() ? raw : ['has no title', ...raw]
}

declare const axe: typeof import('axe-core')
const axeFile = join(import.meta.dirname, '../../node_modules/axe-core/axe.min.js')
/** Runs in the page: what shuts out people who use the screen by ear or keyboard, or with poor sight. */
async function barriers() {
  // a button that has just become ready is pale until its next frame, which a busy machine draws late
  const moving = document.getAnimations().filter(({ playState }) => playState === 'running')
  await Promise.allSettled(moving.map(({ finished }) => finished))
  // whether all content lies in landmarks is slow to find out, and would be a small matter
  const rules = { region: { enabled: false } }
  const { violations } = await axe.run({ resultTypes: ['violations'], preload: false, rules })
  return violations
    .filter(({ impact }) => impact === 'serious' || impact === 'critical')
    .map(({ id, help, nodes }) => `${id}, "${help}", ${nodes.length} times, as in ${nodes[0].html.slice(0, 250)}`)
}

/** Collects errors, and the requests that the demo does not know or fails on. */
function watch(page: Page) {
  const seen: string[] = []
  page.on('pageerror', error => seen.push(error.message))
  page.on('response', answer => answer.status() >= 400 && seen.push(`${answer.status()} for ${answer.url()}`))
  page.on('console', message => {
    // the public map service is out of reach
    if (message.type() === 'error' && !message.text().startsWith('Failed to load resource')) seen.push(message.text())
  })
  return seen
}

test.concurrent.for(rounds.map(round => [round[0].as, round[0].name, round.at(-1)!.name, round] as const))(
  '%s opens %s to %s',
  async ([person, , , round], { expect, onTestFinished }) => {
    const demo = await serve(site, 0)
    const page = await newPhone(browser)
    onTestFinished(async () => {
      await page.context().close()
      demo.close()
    })
    const seen = watch(page)
    await page.addInitScript({ path: axeFile })
    await page.addInitScript(watchMoves)
    await page.goto(demo.url)
    await login(page, person)
    await atRest(page)

    const faults = seen.splice(0).map(fault => `the home: ${fault}`)
    const forms: Opening[] = []
    for (const state of round) {
      const { name, params, prepare } = state
      // what the sample needs on the phone is downloaded over a good line
      demo.pass((_, reply) => reply)
      await prepare(page, demo.world)
      demo.pass(weakLine(seed))
      await page.evaluate(`movesOf(${JSON.stringify(name)})`)
      await openState(page, name, params(demo.world))
      if (!(await atRest(page))) seen.push('never finishes loading')
      const moves = await page.evaluate<Move[]>('movesOf()')
      const title = page.locator(`[data-screen=${name}] h1`).last()
      // a busy machine may be too late to read it
      const text = await title.innerText({ timeout: 500 }).catch(() => '')
      titles[name] = text.replace(/^\d{4}-[\d-]+ | \d{4}-[\d-]+$/, '') || titles[name]
      seen.push(...moves.slice(0, 3).map(({ text, by }) => `"${text}" moves by ${by}`))
      seen.push(...(await page.evaluate(flaws, name)), ...(await page.evaluate(barriers)))
      if (await isTypedInto(page, state)) forms.push(state)
      const whileOpen = seen.length
      // where the client had to start anew, what that has logged is not this screen's fault
      if (!(await backHome(page))) seen.length = whileOpen
      faults.push(...seen.splice(0).map(fault => `${name}: ${fault}`))
    }
    expect(faults, `with SEED=${seed}`).toEqual([])
    demo.pass((_, reply) => reply)
    if (forms.length) await typeInto(page, forms, demo.world, expect)
  },
)
