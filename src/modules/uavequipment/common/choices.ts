import { ok } from '@/core/http'
import { asList } from '@/core/locals'
import { dictionaries, type Dictionary } from '@/kit/form'
import { choiceOf, type ServerChoice } from './assumed'
import { listOf, post } from './service'

/** A choice without a label would be an empty button. */
const choicesOf = (rows?: readonly ServerChoice[]) =>
  asList(rows)
    .map(choiceOf)
    .filter(({ label, value }) => label && value)
const listed = dictionaries(async operation => choicesOf(await listOf<ServerChoice>(operation)))
/** What pays for an insurance or a repair. */
export const costSources: Dictionary = listed('getCostSource')
export const insuranceTypes: Dictionary = listed('getInsuracneType')

/** For forms that are filled in where something happened: without signal the phone offers what it was given last. */
const lasting = <T>(rowsIn: (payload?: T) => readonly ServerChoice[] | undefined) =>
  dictionaries(async operation => {
    const answer = await post<T>(operation)
    return ok(answer, '0') ? choicesOf(rowsIn(answer.t)) : undefined
  }, 'equipment')
/**
 * Waits two seconds at most for what a page can do without. One that shows all choices does wait: late ones push down what
 * the user is about to tap.
 */
export const waitBriefly = (load: () => Promise<unknown>) =>
  Promise.race([load().catch(() => {}), new Promise(resolve => setTimeout(resolve, 2000))])

/** For a field of `type: 'ticks'`, which stores the values in the list's order, joined by commas. */
export const weathers: Dictionary = lasting<ServerChoice[]>(payload => payload)('queryWeatherList')
export const hardFaults: Dictionary = lasting<{ hardFaultList?: ServerChoice[] }>(payload => payload?.hardFaultList)(
  'getMaterialFault',
)
