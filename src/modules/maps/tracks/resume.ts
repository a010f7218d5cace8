import { openTracks } from '@/domain/local/tracks'
import { track } from '@/plugins/track'

/** Asking the track service how it goes wakes it. Whatever is wrong, the recorder says when it is opened. */
export const resumeTrack = () =>
  openTracks()
    .then(open => (open.length ? track.state() : undefined))
    .catch(() => {})
