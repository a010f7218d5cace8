import { openTracks } from '@/domain/local/tracks'
import { track } from '@/plugins/track'

/** Wakes the track service when a track is open, by asking for its state. A failure is only told when the recorder opens. */
export const resumeTrack = () =>
  openTracks()
    .then(open => (open.length ? track.state() : undefined))
    .catch(() => {})
