import { describe, expect, test } from 'vitest'
import { forgetUser } from '@/core/context'
import { feedback } from '@/core/feedback'
import { gotoNamed, leave, type Resumed, stack, type StateName } from '@/core/screens'
import { exitVpnLogin } from '@/core/session'
import { chooseFormLeft, formsBegun, type formsLeft } from '@/domain/local/waiting'
import { beingSent } from '@/kit/saving/inDoubt'
import { draftsNamed } from '@/kit/saving/keptDraft'
import { enter, type Field, fill } from '@/kit/form/fields'
import { openScreen, settled, sheet, signIn, tapQuestion, tapSheet } from './client'

/** A form that no draft keeps, and how its user fills it: he types, scans, ticks or signs. */
export interface Form<C> {
  as: string
  state: StateName
  params?: Record<string, unknown>
  open: () => C
  fill: (ctrl: C) => unknown
  /** What the user has entered, as the form shows it. */
  entered: (ctrl: C) => unknown
}
/** The same, with the type of its controller known inside. */
export const form = <C>(one: Form<C>) => one as Form<any>

/** Types into the fields of these keys. */
export function type<R extends object>(fields: readonly Field<R>[], record: R, texts: Record<string, string>) {
  for (const [key, text] of Object.entries(texts))
    enter(
      fields.find(field => field.key === key)!,
      record,
      text,
    )
}

/** Taps the field of that key or label, and waits for what it offers. */
export const tapField = <R extends object>(fields: readonly Field<R>[], record: R, name: string) =>
  settled(
    fill(
      fields.find(({ key, label }) => key === name || label === name)!,
      record,
    ),
  )

/** Opens the form as the client does, over the home. */
export async function open<C>({ as, state, params, open: controller }: Form<C>, user = as) {
  signIn(user)
  gotoNamed('index')
  gotoNamed(state, params)
  const { life } = stack.at(-1)!
  const { ctrl, leave: close } = openScreen(controller, life)
  await settled()
  return { ctrl, close, resumed: [...life.resumed.values()][0] as Resumed | undefined }
}
/** The memory is gone, and no code of the form has run. */
export function endClient() {
  stack.length = 0
  feedback.popups.length = 0
  beingSent.clear()
  forgetUser()
}

/** Taps the first of the unsent records at the home, and then that button; returns what the record is called there. */
export async function tapUnsent(forms: ReturnType<typeof formsLeft>, button: string) {
  await settled(chooseFormLeft(forms))
  const [row] = sheet()!
  await tapSheet(row)
  await tapSheet(button)
  return row
}
/** Deletes all that is in such a list. */
export async function deleteUnsent(list: typeof formsLeft) {
  while (list().length) {
    await tapUnsent(list(), '删除')
    await tapQuestion('删除')
  }
}

/**
 * Whatever is entered into this form is there again after the phone has ended the client, or the server the session. It
 * is named for what is entered. Forms in which one only types need no such test: `test/e2e/typing.ts` finds them.
 */
export function keptForm<C>(what: string, one: Form<C>) {
  describe(what, () => {
    test('comes back after the phone has ended the client, or the server the session, and goes when it is left', async () => {
      const first = await open(one)
      const blank = one.entered(first.ctrl)
      await one.fill(first.ctrl)
      await settled()
      const entered = JSON.parse(JSON.stringify(one.entered(first.ctrl)))
      // signatures are kept as files: they would fill the phone's store
      expect(JSON.stringify({ ...localStorage })).not.toContain('data:image')
      expect(entered).not.toEqual(blank)

      endClient()
      const second = await open(one)
      expect(one.entered(second.ctrl)).toEqual(entered)
      expect(second.resumed, 'the screen says so').toBeDefined()

      exitVpnLogin()
      second.close()
      const third = await open(one)
      expect(one.entered(third.ctrl)).toEqual(entered)

      await settled(leave())
      await tapQuestion('离开')
      third.close()
      expect((await open(one)).resumed).toBeUndefined()
    })
    test('can be thrown away at the home, and leaves nothing', async () => {
      const { ctrl } = await open(one)
      await one.fill(ctrl)
      await settled()
      endClient()
      signIn(one.as)
      await deleteUnsent(formsBegun)
      // a decision that was not taken is none of the user's records
      expect(draftsNamed('').filter(({ decides }) => !decides)).toEqual([])
    })
  })
  return one
}
