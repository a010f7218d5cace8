// Code that only a logged-in user needs. It is fetched with the home, so that the login is there at once.
import { reloadOutbox } from './outbox'

export { faceCheck } from './faceCheck'
export { sendWaiting } from './outbox'
export { checkUpdate, getProcessId, renewUser } from './version'

// the files that the last run has left are read before any is added or sent: later, this would forget that some are
// already on their way
void reloadOutbox()
