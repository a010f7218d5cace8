import type { Browser, Page } from 'playwright-core'
import { afterAll, beforeAll, test } from 'vitest'
import { serve } from '../../demo/server'
import { atRest, backHome, launch, login, newPhone, openState, restart, site } from '../browserPhone'
import { allStates, type Opening } from '../states'

// Every form in which somebody types: the phone ends the client, he opens the form again, and all is there.

/** What is typed on these screens need not come back. */
const forgotten: Record<string, string> = {
  modify: 'a password is never written down',
  modifyPassword: 'a password is never written down',
  sskc: 'a search is soon typed again',
  materialInfo: 'a search is soon typed again',
}

/** In a list one types a search alone. */
const lists = new Set(
  Object.values(
    import.meta.glob<string>('/src/modules/**/screens.ts', { query: '?raw', import: 'default', eager: true }),
  ).flatMap(text => [...text.matchAll(/(\w+): listState\(/g)].map(([, name]) => name)),
)
const folders = process.env.SCREENS?.split(',') ?? ['modules']
const states = (await allStates()).filter(
  ({ name, folder }) =>
    // a home closes the forms that were opened before it
    !(name in forgotten || name.startsWith('index') || lists.has(name)) &&
    folders.some(wanted => `modules/${folder}/`.startsWith(`${wanted}/`)),
)
const rounds: Opening[][] = []
for (const person of new Set(states.map(state => state.as))) {
  const ofPerson = states.filter(state => state.as === person)
  while (ofPerson.length) rounds.push(ofPerson.splice(0, 25))
}

/** Runs in the page: what stands in the fields of the screen on top; with `types` it first types into each of them. */
function fieldsOf({ name, types }: { name: string; types: boolean }) {
  const top = [...document.querySelectorAll<HTMLElement>('[data-screen]')].at(-1)
  if (top?.dataset.screen !== name) return []
  const typed = ['text', 'tel', 'number', 'textarea']
  const fields = [...top.querySelectorAll<HTMLInputElement>('input, textarea')].filter(
    field => typed.includes(field.type) && !field.readOnly && !field.disabled && !field.closest('.van-search'),
  )
  for (const [at, field] of types ? fields.entries() : []) {
    field.value = String(12 + (at % 4))
    for (const event of ['input', 'change', 'blur']) field.dispatchEvent(new Event(event, { bubbles: true }))
  }
  return fields.map(field => `${field.getAttribute('aria-label') ?? ''} ${field.value}`)
}
const standingIn = async (page: Page, name: string) =>
  (await page.evaluate(fieldsOf, { name, types: false })).join(', ')

let browser: Browser
beforeAll(async () => {
  browser = await launch()
})
afterAll(() => browser.close())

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
    // the forms lie over each other, as nobody leaves them
    const typed = new Map<Opening, string>()
    for (const state of round) {
      await state.prepare(page, demo.world)
      await openState(page, state.name, state.params(demo.world))
      await atRest(page)
      if (!(await page.evaluate(fieldsOf, { name: state.name, types: true })).length) continue
      // a field may round a number, or refuse it
      await page.waitForTimeout(100)
      typed.set(state, await standingIn(page, state.name))
    }
    await page.waitForTimeout(300)
    await restart(page)
    for (const [{ name, params }, values] of typed) {
      await openState(page, name, params(demo.world))
      await atRest(page)
      // what lies in the phone's database may come a little later
      await expect.poll(() => standingIn(page, name), { timeout: 10_000, message: name }).toBe(values)
      await backHome(page)
    }
  },
)
