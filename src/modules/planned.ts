/**
 * States that screens open already and nobody has built yet, with what they are given. Whoever builds one takes it out
 * of here; until then the user reads that it is not open yet.
 */
const takes = <Params extends object = { item?: never }>() => undefined as unknown as Params

export const planned = {
  // to-dos and tasks
  backLog: takes(),
  daiBanForDunShou: takes(),
  daiBanForDunShouUpgrades: takes(),
  dshwjlistDangerRecord: takes(),
  woderenwuForTower: takes<{ item: object }>(),

  // maintenance
  /** The day's record, with the summaries of the defects that were reported for it. */
  jxRecordStart: takes<{ item: object }>(),
}
type Table = typeof planned
declare module '@/core/screens' {
  interface Planned extends Table {}
}
