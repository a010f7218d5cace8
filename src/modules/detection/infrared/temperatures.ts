import { exact, fixed } from '@/kit/form/decimals'

/** In ℃, as typed: the air, a sound spot of the same kind, and the spot in question. */
export interface Temperatures {
  environmentTemp?: string
  normalTemperature?: string
  detectTemp?: string
}
interface Differences {
  /** How much warmer the spot is than the sound one. */
  tempDiff: string
  /** That, as a share of how much warmer it is than the air: the ratio that is saved, and as it is shown. */
  relativeTempDiff: string
  percent: string
}

/** Each is empty while a temperature that it needs is missing or no number. */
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
