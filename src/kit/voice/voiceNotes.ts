import { context } from '@/core/context'
import { confirm, showToastTop, toast } from '@/core/feedback'
import { keepFile, type NewOutgoing, onAccepted, outbox, sendFile, sendWaiting, takeBack } from '@/core/outbox'
import { type Recording, recordSound } from '@/plugins/camera'
import { files } from '@/plugins/files'
import { phone } from '@/plugins/phone'
import { speechInput, speechSeconds } from '@/plugins/takePhoto'
import { onScopeDispose, reactive } from 'vue'

export interface VoiceNote {
  /** Local address, empty once the server has the note. */
  file: string
  preview: string
  seconds: number
  /** How much of its row the note's bar takes, in percent. */
  width: number
  id?: string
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
  fileType: '1' | '2'
  /** "now" sends each note when it is spoken, "later" keeps them until `sendAll`. */
  when?: 'now' | 'later'
  remove?: (id: string) => Promise<unknown>
}
const recordLimit = 24

/** The voice notes of one record: spoken with recognition, or recorded while a button is held. */
export function voiceNotes(options: VoiceOptions) {
  let recording: Recording | undefined
  let startedAt = 0
  const list = reactive({
    notes: [] as VoiceNote[],
    recording: false,
    /** Speech input: answers what the text becomes, and keeps the recording as a note. */
    async speak(text: string): Promise<string> {
      const { message, filePath, fileSize } = await speechInput()
      if (!message) return text
      if (filePath) void add(filePath, speechSeconds(Number(fileSize)), 'speech')
      return text + message
    },
    async hold() {
      if (list.recording) return
      list.recording = true
      startedAt = Date.now()
      try {
        const started = await recordSound(recordLimit)
        // the finger may have left the button while the microphone was still opening
        if (!list.recording) return await started.discard()
        recording = started
      } catch (failure) {
        list.recording = false
        return showToastTop((failure as Error)?.message || '无法录音，请检查麦克风权限')
      }
      const file = await recording.limit
      if (list.recording) await end(file)
    },
    async release() {
      if (!list.recording) return
      const held = Date.now() - startedAt
      if (held > 1000 && recording) return end(await recording.stop())
      list.recording = false
      toast('语音不到1秒！', 'top')
      await recording?.discard()
      recording = undefined
    },
    play: (note: VoiceNote) => phone.play(note.preview).catch(() => toast('播放异常', 'middle')),
    async remove(note: VoiceNote) {
      if (!(await confirm('删除语音', '确认删除？', { ok: '确认' }))) return
      list.notes = list.notes.filter(other => other !== note)
      if (note.id) await options.remove?.(note.id)
      if (note.file) await takeBack(note.file)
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
    show(known: { id?: string; preview: string; seconds: number }[]) {
      list.notes = known.map(note => ({ ...note, file: '', width: barWidth(note.seconds, 'hold') }))
    },
    clear: () => void (list.notes = []),
  })

  async function end(file: string) {
    const seconds = Math.min(recordLimit, Math.floor((Date.now() - startedAt) / 1000))
    list.recording = false
    recording = undefined
    await add(file, seconds, 'hold')
  }
  async function add(file: string, seconds: number, by: 'hold' | 'speech') {
    list.notes.push({ file, seconds, width: barWidth(seconds, by), preview: await files.preview(file) })
    const note = list.notes.at(-1)!
    if (options.when === 'later') return
    await sendFile(outgoing(note)).catch(() => toast('网络不稳定，请重新录音!', 'bottom'))
  }
  const outgoing = (note: VoiceNote): NewOutgoing => ({
    file: note.file,
    url: '/user/audioRecorderUpload',
    accepted: 'status0',
    owner: options.owner(),
    fields: {
      userid: context.user.id,
      type: '2',
      fileType: options.fileType,
      recordId: options.owner(),
      voiceLength: note.seconds,
    },
  })
  const stop = onAccepted((entry, answer) => {
    const note = list.notes.find(one => one.file === entry.file)
    if (note) Object.assign(note, { id: String(answer.t?.id ?? ''), file: '' })
  })
  onScopeDispose(() => {
    stop()
    void recording?.discard()
  }, true)
  return list
}
export type VoiceNotesOf = ReturnType<typeof voiceNotes>
