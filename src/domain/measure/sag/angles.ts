import type Big from 'big.js'
import { type Field, type Member, writeOut } from '@/kit/form'
import { angleSeconds, signed } from '../measurement'
import { checknum } from './cleaners'

/** A vertical angle lies in three members: its degrees, minutes and seconds. */
export type Angle<Name extends string> = Partial<Record<`${Name}${'D' | 'F' | 'M'}`, string>>
export const partsOf = <Name extends string>(name: Name) => [`${name}D`, `${name}F`, `${name}M`] as const

const seconds = <Name extends string>(record: Angle<NoInfer<Name>>, name: Name) =>
  angleSeconds(...partsOf(name).map(key => record[key]))
const isUpright = (angle?: Big) => !!angle?.abs().gte(90 * 3600)

/** Whether `angle` is larger than `limit`; false while one of the two is incomplete. */
export function exceeds<Name extends string>(record: Angle<NoInfer<Name>>, angle: Name, limit: Name) {
  const [size, most] = [seconds(record, angle), seconds(record, limit)]
  return !!size && !!most && size.gt(most)
}

/** How far the line of sight at `upper` passes above the one at `lower`, for each metre of distance. */
export function rise<Name extends string>(record: Angle<NoInfer<Name>>, upper: Name, lower: Name) {
  const [high, low] = [seconds(record, upper), seconds(record, lower)]
  const tangent = (angle: number) => Math.tan(((angle / 3600) * Math.PI) / 180)
  if (!high || !low || high.lt(low)) return undefined
  if (isUpright(high) || isUpright(low)) return undefined
  return tangent(high.toNumber()) - tangent(low.toNumber())
}

/**
 * The field of an angle. It may be negative: in a steep span the wire may lie below the instrument. `guard` refuses
 * angles that cannot be. It runs when the user leaves the field: while he types 12, he passes through 1.
 */
export function angleField<Name extends string, R extends Angle<Name>>(
  name: Name,
  label: string,
  guard: (record: R) => void,
): Field<R> {
  const [key, ...angle] = partsOf(name) as readonly string[] as [Member<R>, Member<R>, Member<R>]
  const fault = (record: R) => (isUpright(seconds(record, name)) ? '角度应小于90度' : undefined)
  function onLeave(record: R) {
    writeOut(record, [key, ...angle])
    guard(record)
  }
  return { key, angle, label, required: true, signed: true, clean: signed(checknum(3)), onLeave, fault }
}
