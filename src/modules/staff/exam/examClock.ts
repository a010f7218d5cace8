import { onScopeDispose, reactive } from 'vue'
import { toast } from '@/core/feedback'
import type { ExamType } from './requests'

type Limit = Pick<ExamType, 'ifLimitTime' | 'limitTime'>
export const isTimed = ({ ifLimitTime }: Limit) => !['', '0', 'false'].includes(String(ifLimitTime ?? ''))
/** "限时60分钟": a bare number in `limitTime` is minutes, a text is shown as it is. */
export function limitText(paper: Limit) {
  const { limitTime = '' } = paper
  return isTimed(paper) ? `限时${limitTime}${Number(limitTime) ? '分钟' : ''}` : '不限时'
}
/**
 * When a timed paper ends, in milliseconds: by the seconds that are left, if the server has said so, else by the
 * minutes that the whole paper may take. Nothing when neither is known.
 */
export function endOf({ limitTime }: Limit, secondsLeft: number | string) {
  if (secondsLeft !== '' && !Number.isNaN(Number(secondsLeft))) return Date.now() + Number(secondsLeft) * 1000
  const minutes = Number(String(limitTime).replace('分钟', ''))
  return minutes ? Date.now() + minutes * 60_000 : undefined
}

const twoDigits = (value: number) => String(value).padStart(2, '0')
const reminders = [
  [300, '距离考试结束还有五分钟'],
  [60, '距离考试结束还有一分钟'],
] as const

/**
 * The time left for a paper. The phone halts the client while the camera or a call is in front: so each tick reckons
 * anew how long it is until the deadline.
 */
export function examClock(timeUp: () => unknown) {
  const clock = reactive({ times: '99:99', longtime: 0, color: '#fff' })
  let deadline = 0
  let ticks: ReturnType<typeof setInterval> | undefined
  let isClosed = false
  const stop = () => clearInterval(ticks)
  onScopeDispose(() => {
    isClosed = true
    stop()
  })

  /** Runs every second: shows the time that is left, and tells when it is up. */
  function limitTime() {
    const before = clock.longtime
    clock.longtime = Math.round((deadline - Date.now()) / 1000)
    // one second more than is left: the time is up as soon as "00:00" is shown
    const shown = Math.max(0, clock.longtime + 1)
    clock.times = `${twoDigits(Math.floor(shown / 60))}:${twoDigits(shown % 60)}`
    if (clock.longtime <= 300) clock.color = 'red'
    for (const [mark, words] of reminders) {
      // after a long halt, less time may be left than the reminder says: it is not shown then
      if (before > mark && clock.longtime <= mark && clock.longtime > mark - 10) toast(words, 'bottom')
    }
    if (clock.longtime >= 0) return
    stop()
    timeUp()
  }
  return Object.assign(clock, {
    stop,
    start(until: number) {
      stop()
      // the user has left before the paper came: nothing would stop the ticks any more
      if (isClosed) return
      deadline = until
      clock.longtime = Math.round((deadline - Date.now()) / 1000)
      ticks = setInterval(limitTime, 1000)
    },
  })
}
