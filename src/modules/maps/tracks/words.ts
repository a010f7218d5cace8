/** The travel modes, by their codes from 1. */
export const modes = [
  { type: 1, label: '驾车' },
  { type: 2, label: '徒步' },
  { type: 3, label: '骑行' },
  { type: 4, label: '跑步' },
  { type: 5, label: '登山' },
]
export const modeOf = (type: unknown) => modes.find(mode => mode.type === Number(type)) ?? { label: '其他' }

export const trends = [
  { value: '1', label: '上升' },
  { value: '2', label: '下降' },
]
export const trendOf = (value: unknown) => trends.find(trend => trend.value === String(value))?.label

/** "01:00:05"; the hours take as many digits as they need. */
export function formatSeconds(time: unknown) {
  const seconds = Math.max(0, Math.floor(Number(time) || 0))
  const parts = [seconds / 3600, (seconds / 60) % 60, seconds % 60]
  return parts.map(part => String(Math.floor(part)).padStart(2, '0')).join(':')
}

/** "850米", or "1.2km", where `kilometres` names the unit. With `decimals` the kilometres have so many of them. */
export function lengthText(length: unknown, kilometres: string, decimals?: number) {
  const metres = Number(length) || 0
  if (metres < 1000) return `${metres}米`
  const inKilometres = metres / 1000
  // 12 digits: a division may come out as 1.2000000000000002
  return (decimals ? inKilometres.toFixed(decimals) : Number(inKilometres.toPrecision(12))) + kilometres
}
