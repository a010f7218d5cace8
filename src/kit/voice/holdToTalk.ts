import { onScopeDispose, reactive } from 'vue'
import { holdTaps, showToastTop } from '@/core/feedback'
import { deleteFileByPath } from '@/plugins/files'
import { rethrowFault } from '@/plugins/phone'
import { type Recording, recordSound } from '@/plugins/sound'

interface TalkOptions {
  /** Seconds after which a recording ends by itself. */
  longest: number
  /** Milliseconds that it must have lasted to be kept. */
  shortest: number
  tooShort(): void
}
/** A button that records while it is held; `keep` gets the file and its length in milliseconds. */
export function holdToTalk(keep: (file: string, ms: number) => unknown, { longest, shortest, tooShort }: TalkOptions) {
  let hold: { since: number; recording: Promise<Recording> } | undefined
  const talk = reactive({
    held: false,
    /** True while letting go would throw the recording away. */
    cancel: false,
    async press() {
      if (hold) return
      // until the recording has begun, letting go counts as too short
      const thisHold = { since: Infinity, recording: recordSound(longest) }
      hold = thisHold
      Object.assign(talk, { held: true, cancel: false })
      let file: string
      try {
        const { limit } = await thisHold.recording
        // the user may have been asked for the microphone first
        thisHold.since = Date.now()
        file = await limit
      } catch (failure) {
        if (hold === thisHold) end()
        return showToastTop((failure as Error)?.message || '无法录音，请检查麦克风权限')
      }
      if (hold !== thisHold) return
      end()
      if (talk.cancel) return deleteFileByPath(file)
      await keep(file, longest * 1000)
    },
    slide(up: boolean) {
      talk.cancel = up
    },
    async release() {
      if (!hold) return
      const { since, recording } = hold
      const ms = Math.min(longest * 1000, Date.now() - since)
      const isTooShort = ms < shortest
      if (isTooShort && !talk.cancel) tooShort()
      if (isTooShort || talk.cancel) return discard()
      end()
      // a record that is saved in this moment would go out without it
      const stopping = holdTaps('请稍候...', async () => (await recording).stop())
      // a recording that could not be ended has nothing to keep
      const file = await stopping.catch(rethrowFault)
      if (file) await keep(file, ms)
    },
  })
  function end() {
    hold = undefined
    talk.held = false
  }
  function discard() {
    void hold?.recording.then(sound => sound.discard()).catch(() => {})
    end()
  }
  onScopeDispose(discard, true)
  return talk
}
