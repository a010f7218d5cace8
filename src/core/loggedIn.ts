// What only a user needs who is logged in. It comes with the home, so that the login is there at once.
export { faceCheck } from './faceCheck'
export { reloadOutbox, sendWaiting } from './outbox'
export { checkUpdate, getProcessId } from './version'
