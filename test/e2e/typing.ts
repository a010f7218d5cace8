import type { Page } from 'playwright-core'
import type { ExpectStatic } from 'vitest'
import type { World } from '../../demo/world'
import { atRest, backHome, openState, restart } from '../browserPhone'
import type { Opening } from '../states'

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

/** Whether the state, which is open, has fields whose text has to come back. */
export const isTypedInto = async (page: Page, { name }: Opening) =>
  // a home closes the forms that were opened before it
  !(name in forgotten || name.startsWith('index') || lists.has(name)) && !!(await standingIn(page, name))

/** Types into each of these forms, which lie over each other as nobody leaves them, and looks for it after a restart. */
export async function typeInto(page: Page, states: Opening[], world: World, expect: ExpectStatic) {
  const open = async ({ name, params }: Opening) => {
    await openState(page, name, params(world))
    await atRest(page)
  }
  const typed: string[] = []
  for (const state of states) {
    await state.prepare(page, world)
    await open(state)
    await page.evaluate(fieldsOf, { name: state.name, types: true })
    // a field may round a number, or refuse it
    await page.waitForTimeout(100)
    typed.push(await standingIn(page, state.name))
  }
  await page.waitForTimeout(300)
  await restart(page)
  for (const [at, state] of states.entries()) {
    await open(state)
    // what lies in the phone's database may come a little later
    await expect
      .poll(() => standingIn(page, state.name), { timeout: 10_000, message: `what was typed into ${state.name}` })
      .toBe(typed[at])
    await backHome(page)
  }
}
