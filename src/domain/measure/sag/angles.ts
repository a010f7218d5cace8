import { exact } from '@/kit/form/decimals'
import { type Field, type Member, textOf } from '@/kit/form/fields'
import { checknum } from './cleaners'

/** A vertical angle lies in three members: its degrees, minutes and seconds. */
export type Angle<Name extends string> = Partial<Record<`${Name}${'D' | 'F' | 'M'}`, string>>
export const partsOf = <Name extends string>(name: Name) => [`${name}D`, `${name}F`, `${name}M`] as const

/** Nothing while a part lacks; a zero is a part like any other. */
function seconds<Name extends string>(record: Angle<NoInfer<Name>>, name: Name) {
  const [d, f, m] = partsOf(name).map(key => exact(record[key]))
  return d && f && m && d.times(3600).plus(f.times(60)).plus(m)
}
const upright = 90 * 3600

/** False while either is incomplete. */
export function exceeds<Name extends string>(record: Angle<NoInfer<Name>>, one: Name, other: Name) {
  const [first, second] = [seconds(record, one), seconds(record, other)]
  return !!first && !!second && first.gt(second)
}

/** How far the line of sight at `upper` passes above that at `lower`, for each metre of distance. */
export function rise<Name extends string>(record: Angle<NoInfer<Name>>, upper: Name, lower: Name) {
  const [high, low] = [seconds(record, upper), seconds(record, lower)]
  const tangent = (angle: number) => Math.tan(((angle / 3600) * Math.PI) / 180)
  if (high && low && high.gte(low) && high.lt(upright)) return tangent(high.toNumber()) - tangent(low.toNumber())
}

/** `guard` runs when the user leaves it: on the way to 12 degrees he passes through 1, which may be too small. */
export function angleField<Name extends string, R extends Angle<Name>>(
  name: Name,
  label: string,
  guard: (record: R) => void,
): Field<R> {
  const [key, ...angle] = partsOf(name) as readonly string[] as [Member<R>, Member<R>, Member<R>]
  const fault = (record: R) => (seconds(record, name)?.gte(upright) ? '角度应小于90度' : undefined)
  function left(record: R) {
    for (const part of [key, ...angle]) {
      const text = textOf(record[part])
      if (text.endsWith('.')) Object.assign(record, { [part]: text.slice(0, -1) })
    }
    guard(record)
  }
  return { key, angle, label, required: true, clean: checknum(3), left, fault }
}
