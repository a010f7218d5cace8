import type { Answers } from './answers'
import { home } from './home'
import { session } from './session'

/** All answers of the stand-in servers. */
export const answers: Answers = { ...session, ...home }
