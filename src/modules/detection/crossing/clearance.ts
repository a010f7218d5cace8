/** Metres as typed: the conductor's least height above the ground, and the height of what it crosses. */
interface Heights {
  ddjl?: string
  bkywgd?: string
}
/** The gap, or the height that is no number, with what the user is told of it. */
export type Clearance =
  { jkjj: string; bad?: undefined; says?: undefined } | { jkjj?: undefined; bad: keyof Heights; says: string }

const decimal = /^[+-]?(\d+\.?\d*|\.\d+)(e[+-]?\d+)?$/i
/** An empty height counts as none at all. */
function metres(typed?: string) {
  const text = String(typed ?? '').trim()
  return !text || decimal.test(text) ? Number(text) : NaN
}

/** The gap between the two, with one decimal. It is subtracted in doubles, as in the records that the server has. */
export function clearance({ ddjl, bkywgd }: Heights): Clearance {
  if (!Number.isFinite(metres(ddjl))) return { bad: 'ddjl', says: '导线对地最近距离为数字' }
  if (!Number.isFinite(metres(bkywgd))) return { bad: 'bkywgd', says: '被跨物高度' }
  return { jkjj: (metres(ddjl) - metres(bkywgd)).toFixed(1) }
}
