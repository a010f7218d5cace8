// Code that only a logged-in user needs. It is fetched with the home, so that the login is there at once.
import { reloadOutbox } from './outbox'

export { faceCheck } from './faceCheck'
export { sendWaiting } from './outbox'
export { checkUpdate, getProcessId, renewUser } from './version'

// reads the files that the last run has left. It forgets which files are on their way, so it runs before any is sent
void reloadOutbox()
