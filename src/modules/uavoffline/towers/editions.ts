/** All in which the offline tower lists of a city and of a province differ. */
export interface Edition {
  /** The distances to choose from, in kilometres, beside all towers. */
  distances: number[]
  pageSize: number
  /** A grade that is written with "±" is direct current. */
  readsPoles?: boolean
  /** Towers beyond a configured distance cannot be chosen. */
  withLimit?: boolean
  /** Towers are flown on their routes too, and a begun flight is continued; else all is flown by hand. */
  withRoutes?: boolean
  withCheck?: boolean
  /** What stands over the screen while the towers get their parts. */
  preparing?: string
}

export const editions: Record<'city' | 'province', Edition> = {
  city: { distances: [5, 10, 15], pageSize: Number.MAX_SAFE_INTEGER },
  province: {
    distances: [3, 5, 10, 15],
    pageSize: 10,
    readsPoles: true,
    withLimit: true,
    withRoutes: true,
    withCheck: true,
    preparing: '巡视数据加载中,请稍后。。。',
  },
}
