/** Metres as people say them; nothing where the distance is not known. */
export function spokenDistance(metres?: string | number) {
  const away = Number(metres ?? NaN)
  if (metres === '' || Number.isNaN(away)) return
  return away < 1000 ? `${Math.round(away)}米` : `${(away / 1000).toFixed(1)}公里`
}
