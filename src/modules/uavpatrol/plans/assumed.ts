// No server is known to speak this: see docs/servers.md.

/** The cloud lists the plans of both kinds of drone at one address; taken to tell them apart as it does their records. */
export const tourCategory = { rotor: '1', fixedWing: '2' }
