/**
 * States that screens open already and nobody has built yet, with what they are given. Whoever builds one takes it out
 * of here; until then the user reads that it is not open yet.
 */
const takes = <Params extends object = { item?: never }>() => undefined as unknown as Params

export const planned = {
  // to-dos and tasks
  daiBanForDunShou: takes(),
  daiBanForDunShouUpgrades: takes(),
}
type Table = typeof planned
declare module '@/core/screens' {
  interface Planned extends Table {}
}
