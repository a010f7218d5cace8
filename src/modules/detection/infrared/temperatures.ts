import { exact, fixed } from '@/kit/form'

/** In ℃, as typed. */
export interface Temperatures {
  /** Of the air. */
  environmentTemp?: string
  /** Of a sound spot of the same kind. */
  normalTemperature?: string
  /** Of the spot in question. */
  detectTemp?: string
}
interface Differences {
  /** How much warmer the spot is than the sound one. */
  tempDiff: string
  /** `tempDiff` as a share of how much warmer the spot is than the air. It is saved as "0.125". */
  relativeTempDiff: string
  /** The same share as the form shows it, "12.50%". */
  percent: string
}

/** A difference is empty while a temperature that it needs is missing or no number. */
export function calculateWX({ environmentTemp, normalTemperature, detectTemp }: Temperatures): Differences {
  const [ambient, normal, detected] = [environmentTemp, normalTemperature, detectTemp].map(exact)
  if (!normal || !detected) return { tempDiff: '', relativeTempDiff: '', percent: '' }
  const difference = detected.minus(normal)
  const tempDiff = fixed(difference, 1)
  if (!ambient) return { tempDiff, relativeTempDiff: '', percent: '' }
  if (detected.eq(ambient)) return { tempDiff, relativeTempDiff: '0', percent: '0%' }
  const ratio = difference.div(detected.minus(ambient))
  return {
    tempDiff,
    relativeTempDiff: String(Number(fixed(ratio, 4))),
    percent: `${fixed(ratio.times(100), 2)}%`,
  }
}
