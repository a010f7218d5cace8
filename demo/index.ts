import { account } from './account/account'
import type { Answers } from './answers'
import { applications, signing } from './ledger/applications'
import { channel } from './patrol/channel'
import { channelMap } from './patrol/channelMap'
import { chat } from './chat/chat'
import { equipment } from './ledger/equipment'
import { home } from './home/home'
import { ledger } from './ledger/ledger'
import { map } from './ledger/map'
import { messages } from './messages/messages'
import { notes } from './patrol/notes'
import { patrol } from './patrol/patrol'
import { risk } from './risk/risk'
import { riskReview } from './risk/riskReview'
import { session } from './session/session'
import { smart } from './patrol/smart'
import { uploads } from './session/uploads'
import { verify } from './ledger/verify'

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
