import { plain } from '@/kit/form/rows'
import type { Attempt } from './attempts'

// For `change` in saving.ts, where a record had arrived without an answer: by the next tap colleagues may have found it, and
// gone on with it. The form knows nothing of that.

/**
 * What `stored`, the record as the server has it by now, says otherwise than the form and is to stay. Not among it is what
 * the user himself has changed after one of the `attempts`, whose `sent` has the same members. Those that belong
 * `together`, such as a line and its towers, stay or go as one.
 */
export function correctedSince<R extends object>(
  stored: Partial<R>,
  now: R,
  attempts: readonly Attempt[],
  together: readonly (readonly (keyof R)[])[] = [],
): Partial<R> {
  const isAsSent = (member: keyof R) =>
    attempts.every(({ sent }) => !!sent && plain((sent as R)[member]) === plain(now[member]))
  const isLeft = (member: keyof R) => (together.find(group => group.includes(member)) ?? [member]).every(isAsSent)
  const members = (Object.keys(stored) as (keyof R)[]).filter(member => member in now && stored[member] !== undefined)
  return Object.fromEntries(members.filter(isLeft).map(member => [member, stored[member]])) as Partial<R>
}

/** The same for members that name photos by their paths, joined by commas: what colleagues have added stays. */
export function pathsOver<K extends string>(
  stored: { [member in NoInfer<K>]?: string },
  now: Record<K, string>,
  attempts: readonly Attempt[],
) {
  const split = (paths = '') => paths.split(',').filter(Boolean)
  function joined(member: K) {
    const [here, before] = [split(now[member]), attempts.flatMap(({ sent }) => split((sent as typeof now)[member]))]
    const left = split(stored[member]).filter(path => here.includes(path) || !before.includes(path))
    return [...new Set([...left, ...here])].join(',')
  }
  return Object.fromEntries((Object.keys(now) as K[]).map(member => [member, joined(member)]))
}
