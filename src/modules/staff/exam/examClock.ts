import { onScopeDispose, reactive } from 'vue'
import { toast } from '@/core/feedback'
import type { ExamType } from './requests'

type Limit = Pick<ExamType, 'ifLimitTime' | 'limitTime'>
export const isTimed = ({ ifLimitTime }: Limit) => !['', '0', 'false'].includes(String(ifLimitTime ?? ''))
/** How long the paper may take, as its server writes it: a bare number is minutes. */
export function limitText(paper: Limit) {
  const { limitTime = '' } = paper
  return isTimed(paper) ? `限时${limitTime}${Number(limitTime) ? '分钟' : ''}` : '不限时'
}
/**
 * When a timed paper ends: by the seconds that the server says are left, else by its minutes; nothing when neither is
 * known.
 */
export function endOf({ limitTime }: Limit, secondsLeft?: number | string) {
  const seconds = (secondsLeft ?? '') === '' ? NaN : Number(secondsLeft)
  const left = Number.isNaN(seconds) ? 60 * (Number(limitTime) || NaN) : seconds
  return Number.isNaN(left) ? undefined : Date.now() + left * 1000
}

const two = (value: number) => String(value).padStart(2, '0')
const reminders = [
  [300, '距离考试结束还有五分钟'],
  [60, '距离考试结束还有一分钟'],
] as const

/**
 * The time left for a paper. The phone halts an app behind its camera or a call, and with it the ticks; so they only
 * show how long it is until the deadline, and the time runs on.
 */
export function examClock(timeUp: () => unknown) {
  const clock = reactive({ times: '99:99', longtime: 0, color: '#fff' })
  let deadline = 0
  let inteval: ReturnType<typeof setInterval> | undefined
  let ended = false
  const stop = () => clearInterval(inteval)
  onScopeDispose(() => {
    ended = true
    stop()
  })

  function limitTime() {
    const before = clock.longtime
    clock.longtime = Math.round((deadline - Date.now()) / 1000)
    const shown = Math.max(0, clock.longtime + 1)
    clock.times = `${two(Math.floor(shown / 60))}:${two(shown % 60)}`
    if (clock.longtime <= 300) clock.color = 'red'
    for (const [mark, words] of reminders) {
      // after a long halt there is less time left than the words say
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
      // the paper may come when the user has left it: nothing would stop the ticks any more
      if (ended) return
      deadline = until
      clock.longtime = Math.round((deadline - Date.now()) / 1000)
      inteval = setInterval(limitTime, 1000)
    },
  })
}
