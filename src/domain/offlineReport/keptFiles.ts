import { dangerFiles } from '@/domain/local/dangers'
import { loadOnce } from '@/kit/load/loadOnce'
import { onPhone } from '@/kit/photos/destinations'
import { photoList, type PhotoListOf } from '@/kit/photos/photoList'
import { barWidth, voiceNotes, type VoiceNotesOf } from '@/kit/voice/voiceNotes'

export interface Attached {
  photos: PhotoListOf
  voices: VoiceNotesOf
}

/** Puts the photos and voice notes of a problem on the phone into a screen's lists. */
export async function showFiles(record_id: string, { photos, voices }: Attached) {
  const pictures = await dangerFiles.all({ record_id, type: '1' })
  const notes = await dangerFiles.all({ record_id, type: '2' })
  await photos.showStored(pictures.map(({ filepath = '' }) => ({ file: filepath })))
  await voices.showStored(
    notes.map(({ filepath = '', millisecond }) => {
      const seconds = Number(millisecond) || 0
      return { file: filepath, seconds, width: barWidth(seconds, 'hold') }
    }),
  )
}

/** The same for a screen that only shows them. */
export function keptFiles(id: string) {
  const attached = { photos: photoList({ to: onPhone() }), voices: voiceNotes({ to: onPhone() }) }
  return { ...attached, loading: loadOnce(() => showFiles(id, attached)) }
}
