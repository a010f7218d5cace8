import type { Browser, Page } from 'playwright-core'
import { afterAll, beforeAll, test } from 'vitest'
import { serve } from '../../demo/server'
import { atRest, backHome, launch, login, newPhone, openState, site } from '../browserPhone'
import { allStates, type Opening } from '../states'

// Every form in which somebody types: the phone ends the client, he opens the form again, and all is there.

/** What is typed here need not come back. */
const forgotten: Record<string, string> = {
  index: 'nothing is typed here, and the home closes the forms that were opened before it',
  modify: 'a password is never written down',
  modifyPassword: 'a password is never written down',
}

const folders = process.env.SCREENS?.split(',') ?? ['modules']
const states = (await allStates()).filter(
  ({ name, folder }) => !(name in forgotten) && folders.some(wanted => `modules/${folder}/`.startsWith(`${wanted}/`)),
)
const rounds: Opening[][] = []
for (const person of new Set(states.map(state => state.as))) {
  const ofPerson = states.filter(state => state.as === person)
  while (ofPerson.length) rounds.push(ofPerson.splice(0, 25))
}

/** Runs in the page: types into the fields of the form on top; returns how they then read, by their labels. */
function fill(name: string) {
  const top = [...document.querySelectorAll<HTMLElement>('[data-screen]')].at(-1)
  if (top?.dataset.screen !== name) return {}
  const words = ['12', '13', '14', '15']
  const fields = top.querySelectorAll<HTMLInputElement>(
    ':is(input:not([type]), input[type=text], input[type=tel], input[type=number], textarea):not([readonly], [disabled], .van-search *)',
  )
  for (const [at, field] of [...fields].entries()) {
    field.value = words[at % words.length]
    field.dispatchEvent(new Event('input', { bubbles: true }))
    field.dispatchEvent(new Event('change', { bubbles: true }))
    field.dispatchEvent(new Event('blur', { bubbles: true }))
  }
  return [...fields].map(field => field.value)
}
function read(name: string) {
  const top = [...document.querySelectorAll<HTMLElement>('[data-screen]')].at(-1)
  if (top?.dataset.screen !== name) return [`shows ${top?.dataset.screen}`]
  const fields = top.querySelectorAll<HTMLInputElement>(
    ':is(input:not([type]), input[type=text], input[type=tel], input[type=number], textarea):not([readonly], [disabled], .van-search *)',
  )
  return [...fields].map(field => field.value)
}

let browser: Browser
beforeAll(async () => {
  browser = await launch()
})
afterAll(() => browser.close())

async function restart(page: Page) {
  await page.reload()
  await page.locator('[data-screen^=index]').waitFor()
  await atRest(page)
}

test.concurrent.for(rounds.map(round => [round[0].as, round[0].name, round.at(-1)!.name, round] as const))(
  '%s types from %s to %s',
  async ([person, , , round], { expect, onTestFinished }) => {
    const demo = await serve(site, 0)
    const page = await newPhone(browser)
    onTestFinished(async () => {
      await page.context().close()
      demo.close()
    })
    await page.goto(demo.url)
    await login(page, person)
    await atRest(page)
    const typed = new Map<Opening, string[]>()
    for (const state of round) {
      await state.prepare(page, demo.world)
      await openState(page, state.name, state.params(demo.world))
      await atRest(page)
      await page.evaluate(fill, state.name)
      await page.waitForTimeout(100)
      const values = await page.evaluate(read, state.name)
      if (values.some(value => /^1[2-5]$/.test(value))) typed.set(state, values)
    }
    await page.waitForTimeout(300)
    await restart(page)
    const lost: string[] = []
    for (const [state, values] of typed) {
      await openState(page, state.name, state.params(demo.world))
      await atRest(page)
      const now = await page.evaluate(read, state.name)
      if (JSON.stringify(now) !== JSON.stringify(values))
        lost.push(`${state.folder}/${state.name}: typed ${JSON.stringify(values)}, found ${JSON.stringify(now)}`)
      await backHome(page)
    }
    expect(lost).toEqual([])
  },
)
