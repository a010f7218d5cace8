// No server is known to speak this: see docs/servers/.

/** Registers what was done to an item that is out for repair. */
export const saveWxJl = '/Material/saveWxJl'
