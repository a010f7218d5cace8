import { context } from '@/core/context'
import { confirm, toast } from '@/core/feedback'
import type { Params, Request } from '@/core/http'
import {
  keepFile,
  type NewOutgoing,
  onAccepted,
  outbox,
  sendFile,
  sendWaiting,
  takeBack,
  whyWaiting,
} from '@/core/outbox'
import { files } from '@/plugins/files'
import { phone } from '@/plugins/phone'
import { speechInput, speechSeconds } from '@/plugins/sound'
import { onScopeDispose, reactive, toRef } from 'vue'
import { holdToTalk } from './holdToTalk'

export interface VoiceNote {
  /** Local address, empty once the server has the note. */
  file: string
  preview: string
  seconds: number
  /** The exact length of a note that was recorded here. */
  ms?: number
  /** How much of its row the note's bar takes, in percent. */
  width: number
  id?: string
  /** What it says, where that is known. */
  text?: string
}
/** A longer note has a longer bar; notes by speech input are drawn a little shorter. */
export function barWidth(seconds: number, by: 'hold' | 'speech') {
  const step = [3, 10, 15, 30].findIndex(limit => seconds < limit)
  const widths = by === 'hold' ? [30, 50, 70, 100] : [20, 40, 60, 80]
  return step < 0 ? 100 : widths[step]
}

export interface VoiceOptions {
  /** The record the notes are filed under. */
  owner: () => string
  /** "1" notes of a report, "2" of its tracking and handling. */
  fileType?: '1' | '2'
  /** Where the notes of another kind of record go, and with which fields. */
  to?: { url: string; fields: (note: VoiceNote) => Params; listed?: () => Request }
  tooShort?: string
  /** "now" sends each note when it is spoken, "later" keeps them until `sendAll`. */
  when?: 'now' | 'later'
  remove?: (id: string) => Promise<unknown>
}

/** The voice notes of one record: spoken with recognition, or recorded while a button is held. */
export function voiceNotes(options: VoiceOptions) {
  const talk = holdToTalk((file, ms) => add(file, ms, 'hold'), {
    longest: 24,
    shortest: 1001,
    tooShort: () => toast(options.tooShort ?? '语音不到1秒！', 'top'),
  })
  const list = reactive({
    notes: [] as VoiceNote[],
    recording: toRef(talk, 'held'),
    /** Speech input: answers what the text becomes, and keeps the recording as a note. */
    async speak(text: string): Promise<string> {
      const { message, filePath, fileSize } = await speechInput()
      if (!message) return text
      if (filePath) void add(filePath, speechSeconds(Number(fileSize)) * 1000, 'speech')
      return text + message
    },
    hold: talk.press,
    release: talk.release,
    play: (note: VoiceNote) => phone.play(note.preview).catch(() => toast('播放异常', 'middle')),
    async remove(note: VoiceNote) {
      if (!(await confirm('删除语音', '确认删除？', { ok: '确认' }))) return
      list.notes = list.notes.filter(other => other !== note)
      if (note.id) await options.remove?.(note.id)
      if (note.file) await takeBack(note.file, answer => options.remove?.(idOf(answer)))
    },
    state: (note: VoiceNote) => outbox.entries.find(entry => entry.file === note.file)?.state,
    /** Writes down what is not on its way yet: from then on it reaches the server, now or later. */
    keepAll() {
      for (const note of list.notes) if (note.file && !list.state(note)) keepFile(outgoing(note))
    },
    async sendAll() {
      list.keepAll()
      return sendWaiting(options.owner())
    },
    again: () => sendWaiting(options.owner()),
    /** Notes the server has already. */
    show(known: { id?: string; preview: string; seconds: number; text?: string }[]) {
      list.notes = known.map(note => ({ ...note, file: '', width: barWidth(note.seconds, 'hold') }))
    },
    clear: () => void (list.notes = []),
  })

  async function add(file: string, ms: number, by: 'hold' | 'speech') {
    const seconds = Math.floor(ms / 1000)
    const preview = await files.preview(file)
    list.notes.push({ file, seconds, ms, width: barWidth(seconds, by), preview })
    const note = list.notes.at(-1)!
    if (options.when === 'later') return
    await sendFile(outgoing(note)).catch(() => toast(whyWaiting(options.owner()), 'bottom'))
  }
  const outgoing = (note: VoiceNote): NewOutgoing => ({
    file: note.file,
    url: '/user/audioRecorderUpload',
    accepted: 'status0',
    owner: options.owner(),
    ...options.to,
    listed: options.to?.listed?.(),
    fields: options.to?.fields(note) ?? {
      userid: context.user.id,
      type: '2',
      fileType: options.fileType,
      recordId: options.owner(),
      voiceLength: note.seconds,
    },
  })
  const idOf = (answer: any) => String(answer.t?.id ?? '')
  const stop = onAccepted((entry, answer) => {
    const note = list.notes.find(one => one.file === entry.file)
    if (note) Object.assign(note, { id: idOf(answer), file: '' })
  })
  onScopeDispose(stop, true)
  return list
}
export type VoiceNotesOf = ReturnType<typeof voiceNotes>
