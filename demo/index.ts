import { account } from './account'
import type { Answers } from './answers'
import { applications, signing } from './applications'
import { channel } from './channel'
import { channelMap } from './channelMap'
import { chat } from './chat'
import { equipment } from './equipment'
import { home } from './home'
import { ledger } from './ledger'
import { map } from './map'
import { messages } from './messages'
import { notes } from './notes'
import { patrol } from './patrol'
import { risk } from './risk'
import { riskReview } from './riskReview'
import { session } from './session'
import { smart } from './smart'
import { uploads } from './uploads'
import { verify } from './verify'

/** All answers of the stand-in servers. */
export const answers: Answers = {
  ...session,
  ...uploads,
  ...account,
  ...messages,
  ...chat,
  ...home,
  ...applications,
  ...signing,
  ...ledger,
  ...equipment,
  ...patrol,
  ...notes,
  ...channelMap,
  ...map,
  ...verify,
  ...risk,
  ...riskReview,
  // these answer some requests of others for channels and for smart check-in
  ...channel,
  ...smart,
}
