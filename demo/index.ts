import { account } from './account'
import type { Answers } from './answers'
import { applications, signing } from './applications'
import { chat } from './chat'
import { equipment } from './equipment'
import { home } from './home'
import { ledger } from './ledger'
import { messages } from './messages'
import { patrol } from './patrol'
import { session } from './session'
import { uploads } from './uploads'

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
}
