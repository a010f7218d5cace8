type Degrees = string | number
const radians = (degrees: number) => (degrees * Math.PI) / 180

/** Metres between two GPS points, latitude first. */
export function getGPSDisance(lat1: Degrees, lng1: Degrees, lat2: Degrees, lng2: Degrees) {
  const [a, b] = [radians(Number(lat1)), radians(Number(lat2))]
  const half = Math.sin((a - b) / 2) ** 2
  const across = Math.cos(a) * Math.cos(b) * Math.sin(radians(Number(lng1) - Number(lng2)) / 2) ** 2
  return 2 * Math.asin(Math.min(1, Math.sqrt(half + across))) * 6378137
}
/** Metres between two points of the Baidu datum, as its map service reckons them. */
export function getBaiDuDistance(lat1: Degrees, lng1: Degrees, lat2: Degrees, lng2: Degrees) {
  const lat = (value: Degrees) => radians(Math.min(74, Math.max(-74, Number(value))))
  const between = radians(Number(lng2) - Number(lng1))
  const cosine =
    Math.sin(lat(lat1)) * Math.sin(lat(lat2)) + Math.cos(lat(lat1)) * Math.cos(lat(lat2)) * Math.cos(between)
  // rounding can carry the cosine of equal points past 1
  return 6370996.81 * Math.acos(Math.min(1, Math.max(-1, cosine)))
}
