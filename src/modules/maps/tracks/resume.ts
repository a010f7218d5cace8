import { openTracks } from '@/domain/local/tracks'
import { track } from '@/plugins/track'

/** Wakes the track service for an open track by asking for its state. A failure is told when the recorder opens. */
export const resumeTrack = () =>
  openTracks()
    .then(open => (open.length ? track.state() : undefined))
    .catch(() => {})
