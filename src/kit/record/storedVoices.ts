import { onPhone } from '@/kit/photos/destinations'
import { voiceNotes } from '@/kit/voice/voiceNotes'
import { addressOf, type StoredFile } from './storedFiles'

const note = (file: StoredFile) => ({
  id: file.id,
  preview: addressOf(file),
  seconds: Number(file.voiceLength) || 0,
  text: file.filecontext,
})
/** Voice notes that are on the server, for a strip that only plays them. */
export function storedVoices() {
  const list = voiceNotes({ to: onPhone() })
  return Object.assign(list, { showFiles: (files: StoredFile[] = []) => list.show(files.map(note)) })
}
