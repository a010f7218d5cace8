import { openTracks } from '@/domain/local/tracks'
import { track } from '@/plugins/track'

/** Wakes the track service when a track is open. A failure is not told, as the user has not asked for anything. */
export const resumeTrack = () =>
  openTracks()
    .then(open => (open.length ? track.state() : undefined))
    .catch(() => {})
