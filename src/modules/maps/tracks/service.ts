import { context } from '@/core/context'
import { DatabaseFailed } from '@/core/database'
import { alert, showToastTop } from '@/core/feedback'
import { isAndroid } from '@/core/helpers'
import { RequestFailed } from '@/core/http'
import { getPosition, type Position } from '@/core/position'
import { phone } from '@/plugins/phone'

/** Sends a command to the phone's track service, whose own screen may open over the client. */
export function trace<T>(send: () => Promise<T>) {
  context.isDaohang = true
  return send()
}
/** The service fails with a text, its stand-in and the database with an error. */
export const messageOf = (failure: unknown) => String((failure as Error)?.message ?? failure)

/** The same for a command that must succeed: answers true when it did, else the user is told why not. */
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

/** Where the phone is. Only Android's shell knows the address too; elsewhere the server would be asked each time. */
export async function barePosition(quiet = false): Promise<Position> {
  if (phone.inShell() && isAndroid()) return getPosition(quiet)
  try {
    const { latitude, longitude } = await phone.fix()
    return { latitude, lontitude: longitude }
  } catch (failure) {
    if (!quiet) void alert('实时定位', messageOf(failure))
    throw new RequestFailed('position', 0)
  }
}
/** A fix with its address; without one where there is no signal, or the server that knows addresses is down. */
export function addressedPosition() {
  if (phone.cutOff()) return barePosition()
  // status 0 says that there is no fix
  return getPosition().catch(failure => (failure?.status ? barePosition() : Promise.reject(failure)))
}
