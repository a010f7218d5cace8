import type { Page } from 'playwright-core'

/** What is typed on these screens need not come back after the phone has ended the client. */
export const forgotten: Record<string, string> = {
  modify: 'a password is never written down',
  modifyPassword: 'a password is never written down',
  sskc: 'a search is soon typed again',
  materialInfo: 'a search is soon typed again',
}

/** Runs in the page: what stands in the fields of the screen on top; with `types` it first types into each of them. */
function fieldsOf({ name, types }: { name: string; types: boolean }) {
  const top = [...document.querySelectorAll<HTMLElement>('[data-screen]')].at(-1)
  if (top?.dataset.screen !== name) return [`shows ${top?.dataset.screen}`]
  const typed = ['text', 'tel', 'number', 'textarea']
  const fields = [...top.querySelectorAll<HTMLInputElement>('input, textarea')].filter(
    field => typed.includes(field.type) && !field.readOnly && !field.disabled && !field.closest('.van-search'),
  )
  for (const [at, field] of types ? fields.entries() : []) {
    field.value = String(12 + (at % 4))
    for (const event of ['input', 'change', 'blur']) field.dispatchEvent(new Event(event, { bubbles: true }))
  }
  return fields.map(field => field.value)
}
/** Types into all fields of a screen; returns what then stands in them, or nothing where nobody can type. */
export async function typeInto(page: Page, name: string) {
  if (name in forgotten || !(await page.evaluate(fieldsOf, { name, types: true })).length) return
  // a field may round a number, or refuse it
  await page.waitForTimeout(100)
  return standingIn(page, name)
}
export const standingIn = (page: Page, name: string) => page.evaluate(fieldsOf, { name, types: false })
