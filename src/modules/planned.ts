/**
 * States that screens open already and nobody has built yet, with what they are given. Whoever builds one takes it out
 * of here; until then the user reads that it is not open yet.
 */
export const planned = {}
type Table = typeof planned
declare module '@/core/screens' {
  interface Planned extends Table {}
}
