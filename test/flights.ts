import { vi } from 'vitest'
import { uavdb } from '@/core/database'
import { feedback } from '@/core/feedback'
import type { Machine } from '@/domain/flight/machine'
import { flightPhotos, flightPoints, flights } from '@/domain/local/flights'
import { client, localFile, question, settled, tapQuestion } from './client'
import { type Flown, rowsOfFlights } from './flightRows'

/** Puts flights on the phone, with their pictures. */
export function putFlights(...flown: Flown[]) {
  const rows = rowsOfFlights(flown, name => localFile(name).replace('file://', ''))
  return uavdb.transaction([
    flights.insert(rows.olvu_flight_op),
    flightPhotos.insert(rows.olvu_flight_opfile),
    flightPoints.insert(rows.olvu_flight_dwjl),
  ])
}
export const flightsLeft = async () => (await flights.all()).map(record => record.id)

/** Waits until no overlay works any more, or a question is open: an upload takes many turns. */
async function atRest() {
  do await settled()
  while (!question() && feedback.overlays.some(overlay => overlay.cancel))
  await settled()
}
/** Taps the buttons of the questions that come, one after the other. */
export async function reply(...buttons: string[]) {
  await atRest()
  for (const button of buttons) {
    await tapQuestion(button)
    await atRest()
  }
}

/** The pilot walks to a tower of the demo. */
export function goNear(towerId: string) {
  const { wdgps, jdgps } = client.world.tower(towerId)!
  client.fix = { ...client.fix, latitude: Number(wdgps), longitude: Number(jdgps) }
}

/** What the flight app was handed last under that command. */
export function handed(command: string) {
  const text = client.native.findLast(([, , [type]]) => type === command)?.[2][1]
  return text ? (JSON.parse(text as string) as Machine) : undefined
}
/** Runs what hands work to the flight app, and lets the wait after its return pass. */
export async function throughFlight(tap: () => unknown) {
  vi.useFakeTimers({ toFake: ['setTimeout'], shouldAdvanceTime: true })
  try {
    await tap()
    await settled()
    await vi.advanceTimersByTimeAsync(1000)
    await settled()
  } finally {
    vi.useRealTimers()
  }
}
