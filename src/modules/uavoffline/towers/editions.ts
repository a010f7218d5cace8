/** What an offline tower list, of a city or of a province, has of its own. */
export interface Edition {
  /** The distances to choose from, in kilometres, beside all towers. */
  distances: number[]
  pageSize: number
  /** Towers for direct current may have a grade like "±800kV", beside those that have "800kV". */
  hasSignedGrades?: boolean
  /** Towers beyond a configured distance cannot be chosen. */
  withLimit?: boolean
  /** Towers can also be flown on a stored route, and a begun flight can be continued. If not, all is flown by hand. */
  withRoutes?: boolean
  withCheck?: boolean
  /** The text that covers the screen while the towers get their parts. */
  preparing?: string
}

export const editions: Record<'city' | 'province', Edition> = {
  city: { distances: [5, 10, 15], pageSize: Number.MAX_SAFE_INTEGER },
  province: {
    distances: [3, 5, 10, 15],
    pageSize: 10,
    hasSignedGrades: true,
    withLimit: true,
    withRoutes: true,
    withCheck: true,
    preparing: '巡视数据加载中,请稍后。。。',
  },
}
