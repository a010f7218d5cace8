import { dictionaries, type Dictionary } from '@/kit/form/dictionaries'
import { choiceOf, type ServerChoice } from './assumed'
import { listOf, post } from './service'
import { ok } from '@/core/http'
import { asList } from '@/core/locals'

const listed = dictionaries(async operation => (await listOf<ServerChoice>(operation)).map(choiceOf))
/** What pays for an insurance or a repair. */
export const costSources: Dictionary = listed('getCostSource')
export const insuranceTypes: Dictionary = listed('getInsuracneType')

const weather = dictionaries(async operation => {
  const answer = await post<ServerChoice[]>(operation)
  return ok(answer, '0') ? asList(answer.t).map(choiceOf) : []
})
/** For a field of `type: 'ticks'`, which stores the values in the list's order, joined by commas. */
export const weathers: Dictionary = weather('queryWeatherList')

const faults = dictionaries(async operation => {
  const answer = await post<{ hardFaultList?: ServerChoice[] }>(operation)
  return ok(answer, '0') ? asList(answer.t?.hardFaultList).map(choiceOf) : []
})
export const hardFaults: Dictionary = faults('getMaterialFault')
