import { choose, holdTaps, toast } from '@/core/feedback'
import { attachmentList } from '@/kit/photos/attachmentList'
import type { Attachment } from '@/kit/photos/attachment'
import type { To } from '@/kit/photos/destinations'
import { files } from '@/plugins/files'
import { phone } from '@/plugins/phone'
import { speechInput, speechSeconds } from '@/plugins/sound'
import { reactive } from 'vue'
import { holdToTalk } from './holdToTalk'

/**
 * The voice notes of one form: spoken with recognition, or recorded while a button is held.
 *
 *     const voices = voiceNotes({ to: toRecord({ ... }) })
 *     const speak = async () => void (form.remarks = await voices.speak(form.remarks))
 *     <VoiceStrip :list="voices" @speak="speak" />
 */

export interface VoiceNote extends Attachment {
  seconds: number
  /** The length in milliseconds of a note that was made here. For one by speech input it is only an estimate. */
  ms?: number
  /** How much of its row the note's bar takes, in percent. */
  width: number
  /** What it says, where that is known. */
  text?: string
}
/** A longer note has a longer bar, by speech input a little shorter. A note of unknown length (NaN) has a whole bar. */
export function barWidth(seconds: number, by: 'hold' | 'speech') {
  const step = [3, 10, 15, 30].findIndex(limit => seconds < limit)
  const widths = by === 'hold' ? [30, 50, 70, 100] : [20, 40, 60, 80]
  return step < 0 ? 100 : widths[step]
}

/** Plays a recording, and says so when it cannot be played. */
export const hear = (address: string) => phone.play(address).catch(() => toast('播放异常', 'middle'))

export interface VoiceOptions {
  /** `toRecord(...)`, `toMember(...)` or `onPhone(...)`. */
  to: To<VoiceNote>
  tooShort?: string
  /** The list holds one note only: a new note replaces it. */
  single?: boolean
  /** What is said of a note that did not go up, in place of the reason. */
  notSent?: string
  /** Notes by speech input are drawn as long as the others. */
  wideBars?: boolean
}

/** An empty list of notes; `show` fills in those of a stored record. */
export function voiceNotes({ to, tooShort = '语音不到1秒！', single, notSent, wideBars }: VoiceOptions) {
  const { all, destination, held, join, shared } = attachmentList(to, '语音')
  const talk = holdToTalk((file, ms) => add(file, ms, 'hold'), {
    longest: 24,
    shortest: 1001,
    tooShort: () => toast(tooShort, 'top'),
  })
  async function joinFile(file: string, ms: number, by: 'hold' | 'speech') {
    const seconds = Math.floor(ms / 1000)
    const preview = held(await files.preview(file))
    if (single && all.value.length) await shared.drop(all.value[0])
    return join({ file, seconds, ms, width: barWidth(seconds, wideBars ? 'hold' : by), preview })
  }
  async function add(file: string, ms: number, by: 'hold' | 'speech') {
    const note = await holdTaps('请稍候...', () => joinFile(file, ms, by))
    // false only where the note had to go up at once, and did not
    const isFine = await destination.added(note)
    if (isFine) return
    // without a reason from the server only the network is to blame: the note goes up later
    const goesUpLater = destination.unattended && !destination.why('')
    // the words of `notSent` may ask for a new recording: once this one has gone up, there would be two
    if (notSent && goesUpLater) toast('网络不稳定，语音稍后自动上传', 'bottom')
    else toast(notSent ?? destination.why(), 'bottom')
  }

  return reactive({
    ...shared,
    notes: all,
    talk,
    /** Speech input: returns what the text becomes, and keeps the recording as a note. */
    async speak(text: string): Promise<string> {
      const { message, filePath, fileSize } = await speechInput()
      if (!message) return text
      if (filePath) void add(filePath, speechSeconds(Number(fileSize) || 0) * 1000, 'speech')
      return text + message
    },
    play: (note: VoiceNote) => hear(note.preview),
    /** Shows notes of the server in place of all that the list had. */
    show(known: { id?: string; preview: string; seconds: number; text?: string }[]) {
      all.value = known.map(note => ({ ...note, file: '', width: barWidth(note.seconds || NaN, 'hold') }))
    },
  })
}
export type VoiceNotesOf = ReturnType<typeof voiceNotes>

/** On some screens a note is deleted by a sheet of actions, and not after the usual question. */
export function deletedBySheet(list: VoiceNotesOf) {
  list.remove = async note => {
    if ((await choose('操作', [{ text: '删除语音' }])) === 0) await list.drop(note)
  }
  return list
}
