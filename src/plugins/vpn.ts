import { command } from './command'

/** Answers "ok" if connected, "next" to try the next address. `fromLogin` is 0 when the settings switch accounts. */
export const connectVpn = (name: string, password: string, fromLogin: 0 | 1, address: string, last: boolean) =>
  command<string>(56, name, password, fromLogin, address, last)
export const disconnectVpn = () => command('57', '', '')
