import { command } from './command'

/** The phone's video call: the streams to play and to send, and the player's buffers. */
export const videoCall = (play: string, push: string, buffer: unknown, maxBuffer: unknown) =>
  command<string>(13, play, push, buffer, maxBuffer)
