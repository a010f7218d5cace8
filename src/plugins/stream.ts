import { phone } from './phone'

/**
 * The phone's player of live streams. The text names the stream, the video server, and the camera's login id and number
 * there, joined by commas. The answer is not used.
 */
export const playStream = (text: string) => phone.exec('StreamPlayer', 'play', [text, { streaming: false }])
