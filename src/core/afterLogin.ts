// Code that only a logged-in user needs. It is fetched with the home, so that the login is there at once.
import { reloadOutbox } from './outbox'

export { faceCheck } from './faceCheck'
export { sendWaiting } from './outbox'
export { checkUpdate, getProcessId } from './version'

// what the last run has left is there before anything can add to it or send it: read later, it would be set back
// in the middle of its way
void reloadOutbox()
