import { command, record } from './command'

/** Where the phone is, and how the recording goes. What it does not know is empty. */
export interface TrackState {
  gpsjd: string
  gpswd: string
  googlejd: string
  googlewd: string
  baidujd: string
  baiduwd: string
  speed: string | number
  altitude: string | number
  /** Metres of the track so far. */
  distance_all?: string | number
  /** 0 to 5 bars. */
  signal?: string | number
  /** Degrees from north. */
  direction?: string | number
}
export interface TrackEnd {
  traceId: string
  name: string
  start_addr: string
  end_addr: string
  describe: string
}
/** The phone's track service. A failure carries the text that the user is shown. */
export const track = {
  start: (traceId: string) => command<string>('18', '1', { traceId }),
  pause: (traceId: string) => command<string>('18', '2', { traceId }),
  stop: (end: TrackEnd) => command<string>('18', '0', { ...end, public_flag: '0' }),
  state: async () => record<TrackState>(await command('18', '9')),
  sensorOn: () => command('18', '10'),
  sensorOff: () => command('18', '11'),
  direction: async () => Number(record<{ direction?: number }>(await command('18', '12')).direction ?? 0),
}
