import { memoryOfToday, unansweredIn } from '@/kit/draft/attempts'
import type { Kept } from '@/kit/draft/keepEntered'
import { keptText } from '@/kit/draft/keptText'
import { said } from '@/kit/form/said'
import { isRecord, type Values, valuesOf } from './changes'
import type { Application } from './flow'

/** Whether the application carries all that has been entered into the form. */
function hasAll({ entries, changes }: Kept, hzdJson?: string) {
  const applied = valuesOf(hzdJson)
  const valueAt = (path: readonly string[]) =>
    path.reduce<unknown>((holder, member) => (isRecord(holder) ? holder[member] : undefined), applied)
  const entered = entries.flatMap(({ of = [], values }) =>
    Object.entries(values as Values).map(([member, value]) => [[...of, member], value] as const),
  )
  // the first part of a path is the form's own name for its record
  return [...entered, ...changes].every(([[, ...path], value]) => said(valueAt(path)) === said(value))
}

/**
 * The answer to an application got lost, and the phone ended the client before the user tried again. He now finds it among
 * his own, and goes on with it from there. What its form has kept would come back the next time that he opens the record,
 * over what the approver has accepted by then, and go out once more.
 */
export async function forgetArrived(own: readonly Application[]) {
  for (const { name: rest, attempts } of unansweredIn('ledger_', { earlierToo: true })) {
    const name = `ledger_${rest}`
    const sent = attempts.at(-1)?.sent as Application | undefined
    const arrived = own.find(one => sent?.hzdJson && one.applyId === sent.applyId && one.hzdJson === sent.hzdJson)
    if (!arrived) continue
    const text = keptText(name)
    const { text: kept } = await text.read()
    if (kept && !hasAll(JSON.parse(kept), arrived.hzdJson)) continue
    text.write('')
    memoryOfToday(name).attempts = []
  }
}
