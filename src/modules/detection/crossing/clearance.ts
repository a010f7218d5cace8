/** In metres, as typed. */
interface Heights {
  /** The conductor's least height above the ground. */
  ddjl?: string
  /** The height of what it crosses. */
  bkywgd?: string
}
/** `jkjj` is the distance between the two. When a height is no number, `bad` names it, and `says` is for the user. */
export type Clearance =
  { jkjj: string; bad?: undefined; says?: undefined } | { jkjj?: undefined; bad: keyof Heights; says: string }

const decimal = /^[+-]?(\d+\.?\d*|\.\d+)(e[+-]?\d+)?$/i
/** An empty height counts as 0. */
function metres(typed?: string) {
  const text = String(typed ?? '').trim()
  return !text || decimal.test(text) ? Number(text) : NaN
}

/**
 * The distance between the conductor and what it crosses, with one decimal. Plain numbers are subtracted, not exact
 * decimals, so that it comes out as in the records that the server already has.
 */
export function clearance({ ddjl, bkywgd }: Heights): Clearance {
  if (!Number.isFinite(metres(ddjl))) return { bad: 'ddjl', says: '导线对地最近距离为数字' }
  if (!Number.isFinite(metres(bkywgd))) return { bad: 'bkywgd', says: '被跨物高度' }
  return { jkjj: (metres(ddjl) - metres(bkywgd)).toFixed(1) }
}
