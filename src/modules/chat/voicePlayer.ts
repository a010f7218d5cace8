import { onScopeDispose, ref } from 'vue'
import { alert } from '@/core/feedback'
import { http } from '@/core/http'
import { files } from '@/plugins/files'
import { phone } from '@/plugins/phone'

/** Plays recordings, one at a time. A second tap on the one that is playing stops it. */
export function voicePlayer() {
  const playing = ref('')
  let stop = new AbortController()

  /** Plays the recording that the server knows by `name`, or `file` while it is still on the phone. */
  async function play(name: string, file?: string) {
    stop.abort()
    if (playing.value === name) {
      playing.value = ''
      return
    }
    const thisPlay = new AbortController()
    stop = thisPlay
    playing.value = name
    try {
      const source = file ? await files.preview(file) : await sourceOf(name)
      await phone.play(source, thisPlay.signal).catch(() => alert('语音播放', '播放录音出现异常!'))
    } finally {
      if (stop === thisPlay) playing.value = ''
    }
  }
  const sourceOf = async (name: string) => {
    const url = `/user/playAmr?messageName=${encodeURIComponent(name)}`
    return (await http<{ baseStr: string }>({ method: 'post', url, timeout: 15_000 })).t?.baseStr
  }
  onScopeDispose(() => stop.abort())
  return { playing, play }
}
