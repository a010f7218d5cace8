import type { AssumedDay, AssumedPlace } from './assumed'

const untimely: Record<string, string> = { 4: '迟到', 5: '早退' }
function clockIn(time = '', upStatus?: string | number, upTstatus?: string | number) {
  const status = String(upStatus) === '2' ? '外勤' : (untimely[String(upTstatus)] ?? '正常')
  return { time: time.slice(-8), status, tone: status === '正常' ? 'good' : 'warn' }
}

/** The two clock-ins of a day, as the page shows them. */
export function clockedDay(day: AssumedDay, place: AssumedPlace) {
  const begins = place.upDateStandTolerate?.slice(11, 16)
  const ends = place.downDateStand
  return [
    {
      label: '上班',
      due: begins && `${begins} 前`,
      ...clockIn(day.upTime, day.upStatus, day.upTstatus),
      note: day.upRemarks,
    },
    {
      label: '下班',
      due: ends && `${ends} 后`,
      ...clockIn(day.downTime, day.downStatus, day.downTstatus),
      note: day.downRemarks,
    },
  ]
}
