import { onScopeDispose, reactive } from 'vue'
import { showToastTop, toast } from '@/core/feedback'
import { type Recording, recordSound } from '@/plugins/camera'

/** Seconds. */
const longest = 30
/** Milliseconds. */
const shortest = 800

/** The hold-to-talk button: speaks while it is held, sends when it is let go, and sends nothing after a slide up. */
export function holdToTalk(send: (file: string, seconds: number) => unknown) {
  let hold: { since: number; recording: Promise<Recording> } | undefined
  const talk = reactive({
    held: false,
    /** True while letting go would throw the recording away. */
    cancel: false,
    async press() {
      if (hold) return
      const mine = (hold = { since: Date.now(), recording: recordSound(longest) })
      Object.assign(talk, { held: true, cancel: false })
      try {
        const file = await (await mine.recording).limit
        if (hold === mine) finish(file)
      } catch (failure) {
        if (hold === mine) end()
        showToastTop((failure as Error)?.message || '无法录音，请检查麦克风权限')
      }
    },
    slide: (up: boolean) => void (talk.cancel = up),
    async release() {
      if (!hold) return
      const { since, recording } = hold
      const short = Date.now() - since < shortest
      if (short && !talk.cancel) toast('录音时间太短', 'middle')
      if (short || talk.cancel) return discard()
      const seconds = secondsSince(since)
      end()
      // a recording that could not be ended has nothing to send; its start has said why
      const file = await recording.then(one => one.stop()).catch(() => undefined)
      if (file) await send(file, seconds)
    },
  })
  const secondsSince = (since: number) => Math.min(longest, Math.floor((Date.now() - since) / 1000))
  function end() {
    hold = undefined
    talk.held = false
  }
  function finish(file: string) {
    end()
    void send(file, longest)
  }
  function discard() {
    void hold?.recording.then(one => one.discard()).catch(() => {})
    end()
  }
  onScopeDispose(discard, true)
  return talk
}
