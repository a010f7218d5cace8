import { openTracks } from '@/domain/local/tracks'
import { track } from '@/plugins/track'

/** Wakes the track service when a track is open. A failure is not told here, but when the recorder opens. */
export const resumeTrack = () =>
  openTracks()
    .then(open => (open.length ? track.state() : undefined))
    .catch(() => {})
