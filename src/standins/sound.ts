/*
 * Takes speech input and records voice notes. Speech comes from a popup as text, with a recording
 * if there is one, which is converted to WAV; a voice note is recorded here and keeps the
 * browser's own format. Both sounds end as files under `voice/`.
 */
import { openPopup } from '@/core/feedback'
import { files } from '@/plugins/files'
import type { Recording } from '@/plugins/sound'
import type { Commands } from '.'

/** Records the microphone; `stop` ends the recording and returns the sound. */
export async function recordMicrophone() {
  if (!navigator.mediaDevices) throw new Error('无法录音，请检查麦克风权限')
  const stream = await navigator.mediaDevices.getUserMedia({ audio: true }).catch(() => {
    throw new Error('无法录音，请检查麦克风权限')
  })
  const recorder = new MediaRecorder(stream)
  const parts: Blob[] = []
  recorder.ondataavailable = ({ data }) => parts.push(data)
  const ended = new Promise<Blob>(resolve => {
    recorder.onstop = () => {
      // Without this the browser would keep the microphone in use after the recording.
      stream.getTracks().forEach(track => track.stop())
      resolve(new Blob(parts, { type: recorder.mimeType }))
    }
  })
  recorder.start()
  return {
    stop() {
      if (recorder.state !== 'inactive') recorder.stop()
      return ended
    },
  }
}

const rate = 17_500
/** The phone writes speech as plain samples, 35 kilobytes a second; the length of a note is reckoned from that. */
async function plainSamples(sound: Blob) {
  // `decodeAudioData` resamples to the context's rate, which is all the context is for; nothing is
  // rendered, so a length of one sample is enough.
  const decoder = new OfflineAudioContext(1, 1, rate)
  const samples = (await decoder.decodeAudioData(await sound.arrayBuffer())).getChannelData(0)
  const data = new DataView(new ArrayBuffer(44 + samples.length * 2))
  const text = (at: number, letters: string) =>
    [...letters].forEach((letter, index) => data.setUint8(at + index, letter.charCodeAt(0)))
  // the head of a WAV file: one channel, two bytes a sample
  text(0, 'RIFF')
  // Counts what follows the first 8 bytes: one second of sound makes a file of 35,044 bytes and a
  // value of 35,036. `true` writes little-endian, as WAV requires.
  data.setUint32(4, data.byteLength - 8, true)
  text(8, 'WAVEfmt ')
  data.setUint32(16, 16, true)
  data.setUint16(20, 1, true)
  data.setUint16(22, 1, true)
  data.setUint32(24, rate, true)
  data.setUint32(28, rate * 2, true)
  data.setUint16(32, 2, true)
  data.setUint16(34, 16, true)
  text(36, 'data')
  data.setUint32(40, samples.length * 2, true)
  // Decoded samples can exceed 1; unclamped, they would wrap round to the opposite sign in 16
  // bits.
  samples.forEach((sample, index) => data.setInt16(44 + index * 2, Math.max(-1, Math.min(1, sample)) * 0x7fff, true))
  return new Blob([data], { type: 'audio/wav' })
}

export const commands: Commands = {
  /** Speech input: the text, and the recording where there is a microphone. */
  async '16'() {
    const spoken = await openPopup<{ message: string; sound?: Blob }>(() => import('./SpeechPage.vue'))
    if (!spoken) return '{"message":"","filePath":"","fileSize":0}'
    // A recording that cannot be converted is dropped; the text is still returned, with an empty
    // path and size 0.
    const sound = spoken.sound && (await plainSamples(spoken.sound).catch(() => undefined))
    const filePath = sound ? await files.save(`voice/speech_${Date.now()}.wav`, sound) : ''
    return JSON.stringify({ message: spoken.message, filePath, fileSize: sound?.size ?? 0 })
  },

  async 'Recorder start'(limit: number): Promise<Recording> {
    const microphone = await recordMicrophone()
    const keep = async () => {
      const sound = await microphone.stop()
      return files.save(`voice/voice_${Date.now()}.${sound.type.includes('mp4') ? 'm4a' : 'webm'}`, sound)
    }
    let kept: Promise<string> | undefined
    let timer: ReturnType<typeof setTimeout>
    function stop() {
      clearTimeout(timer)
      // The time limit and the caller may both stop the recording: the first call saves it, and
      // later ones get the same path.
      kept ??= keep()
      return kept
    }
    async function discard() {
      clearTimeout(timer)
      await microphone.stop()
    }
    const atLimit = new Promise<string>(resolve => {
      // `limit` is in seconds. Stopping or discarding earlier clears the timer, and this promise
      // then never settles.
      timer = setTimeout(() => resolve(stop()), limit * 1000)
    })
    return { stop, limit: atLimit, discard }
  },
}
