import { dangerFiles } from '@/domain/local/dangers'
import { loadOnce } from '@/kit/load'
import { onPhone, photoList, type PhotoListOf } from '@/kit/photos'
import { barWidth, voiceNotes, type VoiceNotesOf } from '@/kit/voice/voiceNotes'

export interface Attached {
  photos: PhotoListOf
  voices: VoiceNotesOf
}

/** Puts the photos and voice notes of a problem on the phone into a screen's lists, but for the `removed` rows. The files stay. */
export async function showFiles(record_id: string, { photos, voices }: Attached, removed: readonly string[] = []) {
  const files = (await dangerFiles.all({ record_id })).filter(({ id }) => !removed.includes(id))
  const ofType = (wanted: string) => files.filter(({ type }) => type === wanted)
  await photos.showStored(ofType('1').map(({ id, filepath = '' }) => ({ id, file: filepath, keep: true })))
  await voices.showStored(
    ofType('2').map(({ id, filepath = '', millisecond }) => {
      const seconds = Number(millisecond) || 0
      return { id, file: filepath, keep: true, seconds, width: barWidth(seconds, 'hold') }
    }),
  )
}

/** The same for a screen that only shows them. */
export function keptFiles(id: string) {
  const attached = { photos: photoList({ to: onPhone() }), voices: voiceNotes({ to: onPhone() }) }
  return { ...attached, loading: loadOnce(() => showFiles(id, attached)) }
}
