type Degrees = string | number
export const radians = (degrees: number) => (degrees * Math.PI) / 180

/** Metres between two GPS points, latitude first. */
export function metresBetween(lat1: Degrees, lng1: Degrees, lat2: Degrees, lng2: Degrees) {
  const [a, b] = [radians(Number(lat1)), radians(Number(lat2))]
  const half = Math.sin((a - b) / 2) ** 2
  const across = Math.cos(a) * Math.cos(b) * Math.sin(radians(Number(lng1) - Number(lng2)) / 2) ** 2
  return 2 * Math.asin(Math.min(1, Math.sqrt(half + across))) * 6378137
}
