import { command, json } from './command'

/** The flight app takes the machine's parameters with the towers to fly; the promise ends when it is closed. */
export const flight = {
  manual: (machine: object) => command('22', json(machine)),
  continueManual: (machine: object) => command('22-1', json(machine)),
  continueDownload: (machine: object) => command('23', json(machine)),
  autonomous: (machine: object) => command('33', json(machine)),
  updateRoute: (machine: object) => command('188DF', json(machine)),
  /** The storage-card folder of the records' photos, nothing when there is none. */
  async photoFolder(opids: string) {
    const folder = await command<string>('888888', json({ uploadType: 2, opids }))
    return folder && String(folder) !== '0' ? folder : undefined
  },
  clearInvalidImages: () => command('clearInvalidImg'),
  channel: (configuration: object) => command('250', json(configuration)),
  dangerPoints: (user: object) => command('df66', json(user)),
  screenRecording: (user: object) => command('luping88', json(user)),
  account: () => command<string>('getDjiAccount'),
  switchAccount: (user: object) => command<string>('switchAccount', json(user)),
  downloadPhotos: (isNeedDownImg: boolean) => command('downloadType', { isNeedDownImg }),
}
