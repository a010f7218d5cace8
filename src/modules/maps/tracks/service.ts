import { context } from '@/core/context'
import { DatabaseFailed } from '@/core/database'
import { alert, showToastTop } from '@/core/feedback'
import type { RequestFailed } from '@/core/http'
import { getPosition, NoPosition, type Position } from '@/core/position'
import { phone } from '@/plugins/phone'

/** Sends a command to the phone's track service, whose own screen may open over the client. */
export function trace<T>(send: () => Promise<T>) {
  context.isDaohang = true
  return send()
}
/** What a failure says: the track service fails with a text, the database with an error. */
export const messageOf = (failure: unknown) => String((failure as Error)?.message ?? failure)

/** Sends a command that must succeed. Returns true when it did; if not, the user has been told why. */
export async function obeyed(title: string, send: () => Promise<string>) {
  try {
    const answer = await trace(send)
    if (answer === 'ok') return true
    void alert(title, answer || '操作未完成，请重试!')
  } catch (failure) {
    void alert(title, messageOf(failure))
  }
  return false
}

/** For `catch`: shows the database's own words, and lets any other failure pass. */
export function tellDatabase(failure: unknown): undefined {
  if (!(failure instanceof DatabaseFailed)) throw failure
  showToastTop(failure.message)
}

/**
 * The phone's position. It has an address on Android only, where the shell gives it. Elsewhere the server would have to
 * be asked for the address each time.
 */
export async function barePosition({ quiet = false } = {}): Promise<Position> {
  if (phone.inShell() && phone.isAndroid()) return getPosition({ quiet })
  try {
    const { latitude, longitude } = await phone.fix()
    return { latitude, lontitude: longitude }
  } catch (failure) {
    const reason = messageOf(failure)
    if (!quiet) void alert('实时定位', reason)
    throw new NoPosition(reason)
  }
}
/** The phone's position, with its address where there is signal and the server of addresses runs. */
export async function addressedPosition() {
  if (phone.isCutOff()) return barePosition()
  try {
    return await getPosition()
  } catch (failure) {
    // `NoPosition` has the status 0
    const hasNoPosition = !(failure as RequestFailed | undefined)?.status
    if (hasNoPosition) throw failure
    return barePosition()
  }
}
