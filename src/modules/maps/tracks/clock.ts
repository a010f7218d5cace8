import { onScopeDispose, ref } from 'vue'

/** Calls `tick` each second. The seconds are reckoned from the time of day, as timers stand still on a locked phone. */
export function trackClock(tick: (seconds: number) => void) {
  const seconds = ref(0)
  let timer: ReturnType<typeof setInterval> | undefined
  let ended = false
  const stop = () => clearInterval(timer)
  onScopeDispose(() => {
    ended = true
    stop()
  })
  function run() {
    stop()
    if (ended) return
    const startedAt = Date.now() - seconds.value * 1000
    timer = setInterval(() => {
      seconds.value = Math.round((Date.now() - startedAt) / 1000)
      tick(seconds.value)
    }, 1000)
  }
  return { seconds, run, stop }
}
