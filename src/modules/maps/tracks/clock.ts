import { onScopeDispose, ref } from 'vue'

/** The recorder's clock; `tick` is told each second. It reads the time, as timers stand still in a pocket. */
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
    const zero = Date.now() - seconds.value * 1000
    timer = setInterval(() => tick((seconds.value = Math.round((Date.now() - zero) / 1000))), 1000)
  }
  return { seconds, run, stop }
}
