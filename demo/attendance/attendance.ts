/*
 * Makes up a month of clock-in records for the people of a world, hands out one person's record
 * for a date, and takes new entries. Both requests work on the list behind `clockedDays`: reading
 * looks a day up in it, submitting changes it in place, so a later read relies on `part` giving
 * the same list again. Places and hours come from `duty`, for the reading as for the distance
 * check.
 */
import type { AssumedDay } from '@/modules/staff/attendance/assumed'
import { daysFrom, formatDay } from '../../src/core/dates'
import { type Answers, yes } from '../answers'
import { addMenus } from '../menus'
import { allVisits } from '../tasks/work'
import { metres, part } from '../world'

addMenus('员工服务', 1650, ['考勤打卡', 'attendance'])

/**
 * The hours of duty, and where people clock in: the drone team at the second place, all others at the first. Whoever is
 * anywhere else clocks in as doing field work.
 */
export const duty = part(() => ({
  places: [
    { id: 'kq-1', name: '输电运检中心', latitude: 36.66, lontitude: 117.05, distance: 500 },
    { id: 'kq-2', name: '东山无人机机巢', latitude: 36.55, lontitude: 117.28, distance: 800 },
  ],
  upBtime: '08:30',
  tolerateTime: 10,
  downDateStand: '17:30',
}))

interface Day extends AssumedDay {
  id: string
  userId: string
  dateStr: string
}
/**
 * Days ago, from 1 to 31. Today is left out, so it has no record until somebody clocks in.
 */
const aMonth = Array.from({ length: 31 }, (_, at) => at + 1)
/** Whoever has visited a tower has clocked in, also on a weekend. */
export const clockedDays = part((world): Day[] => {
  // One key per person and date. The first ten characters of `intime` have to look like what
  // `formatDay` returns, or no visit is found again.
  const onDuty = new Set(allVisits(world).map(({ userid, intime }) => `${userid} ${intime.slice(0, 10)}`))
  function worked(userId: string, ago: number) {
    const day = daysFrom(new Date(), -ago)
    // The last three days count even on a weekend; older Saturdays and Sundays need a visit.
    return ago <= 3 || ![0, 6].includes(day.getDay()) || onDuty.has(`${userId} ${formatDay(day)}`)
  }
  return world.people.flatMap(({ id: userId }, at) =>
    aMonth
      .filter(ago => worked(userId, ago))
      .map((ago): Day => {
        const dateStr = formatDay(daysFrom(new Date(), -ago))
        // Spreads the lateness: the first person (0) is late 4, 8, 12 days ago, the second (1) 3,
        // 7, 11 days ago.
        const late = (at + ago) % 4 === 0
        return {
          id: `kq-${userId}-${ago}`,
          userId,
          dateStr,
          upTime: `${dateStr} ${late ? '08:52' : '08:21'}:16`,
          upStatus: 1,
          upTstatus: late ? 4 : 1,
          upRemarks: late ? '经十路堵车' : '',
          downTime: `${dateStr} 17:4${at % 10}:05`,
          downStatus: 1,
          downTstatus: 1,
        }
      }),
  )
})

const two = (part: number) => String(part).padStart(2, '0')
export const answers: Answers = {
  'GET /kaoqin/getDakaData'({ userId, dateStr }, world) {
    const { places, upBtime, tolerateTime, downDateStand } = duty(world)
    const person = world.person(userId)
    if (!person || !dateStr) return { status: 0, flag: '考勤信息获取失败' }
    const [hours, minutes] = upBtime.split(':').map(Number)
    // In minutes since midnight: 08:30 and 10 minutes of tolerance make 520, which is written as
    // 08:40:00.
    const due = hours * 60 + minutes + tolerateTime
    const upDateStandTolerate = `${dateStr} ${two(Math.floor(due / 60))}:${two(due % 60)}:00`
    const place = places[person.office.id === 'o-3' ? 1 : 0]
    return yes(
      {
        addresses: { ...place, upBtime, tolerateTime, upDateStandTolerate, downDateStand, workDate: dateStr },
        dakaRecord: clockedDays(world).find(day => day.userId === userId && day.dateStr === dateStr),
        upDateStr: dateStr,
      },
      '1',
    )
  },
  'POST /kaoqin/dakaSubmit'(sent, world, { user }) {
    const { upDownFlag, upStatus, upTstatus, upRemarks, dakaTimeStr, upLat, upLng, upAddress, id, addressId } = sent
    if (!/^[12]$/.test(upDownFlag) || !dakaTimeStr || !upLat || !upLng) return { status: 0, alert: '打卡信息不完整' }
    const place = duty(world).places.find(one => one.id === addressId)
    // An unknown `addressId` counts as away, too. Exactly at `distance` is still inside.
    const away = !place || metres(place.latitude, place.lontitude, Number(upLat), Number(upLng)) > place.distance
    if (away && upStatus !== '2') return { status: 0, alert: '您不在考勤范围内，请按外勤打卡' }
    const days = clockedDays(world)
    const dateStr = dakaTimeStr.slice(0, 10)
    let day = days.find(one => (id ? one.id === id : one.userId === user!.id && one.dateStr === dateStr))
    // Only clocking in is refused a second time; clocking out again overwrites the earlier time.
    if (upDownFlag === '1' && day?.upTime) return { status: 0, alert: '今天已经打过上班卡了' }
    if (!day) {
      day = { id: world.newId(), userId: user!.id, dateStr }
      days.push(day)
    }
    // The client sends the same `up...` names for both; `upDownFlag` decides which half of the day
    // they fill.
    if (upDownFlag === '1') Object.assign(day, { upTime: dakaTimeStr, upStatus, upTstatus, upRemarks, upAddress })
    else
      Object.assign(day, {
        downTime: dakaTimeStr,
        downStatus: upStatus,
        downTstatus: upTstatus,
        downRemarks: upRemarks,
        downAddress: upAddress,
      })
    return { status: 1 }
  },
}
