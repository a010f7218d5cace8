import { companyConfig } from '@/domain/baseData/baseData'

/** How near the phone has to be for a check-in: nearer than `metres`, though the user is told `named`. */
export interface Reach {
  named: string | number
  metres: number
}
export const exactly = (metres: number): Reach => ({ named: metres, metres })
/** Whatever distance is asked for, 300 m more are allowed. */
export const withSlack = (named: string | number): Reach => ({ named, metres: Number(named) + 300 })

export async function configuredReach(code: string) {
  const value = await companyConfig(code)
  return value === undefined ? exactly(1000) : withSlack(value)
}
