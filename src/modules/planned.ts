/**
 * States that screens open already and nobody has built yet, with what they are given. Whoever builds one takes it out
 * of here; until then the user reads that it is not open yet.
 */
const takes = <Params extends object = { item?: never }>() => undefined as unknown as Params

export const planned = {
  // offline mode
  offlineIndex: takes(),

  // to-dos and tasks
  backLog: takes(),
  dshwjlistDangerRecord: takes(),
  woderenwuForTower: takes<{ item: object }>(),
  xsTowerDetail: takes<{ item: object }>(),

  // maps and tracks
  guijishow: takes(),
  position: takes<{ item: object }>(),
  position_shenji: takes<{ item: object }>(),

  // defects and hazards
  dangerRecordDetails: takes<{ item: string }>(),
  dangerRecordListYJ: takes(),
  defectsListYJ: takes<{ item: object }>(),
  defectsReportYJ: takes<{ item: object }>(),
  defectsShenHeDetailYJ: takes<{ item: string }>(),
  recordShenHeDetailYJ: takes<{ item: string }>(),

  // detection
  jcWarningDetail: takes(),
  jckyrecordList: takes(),

  // equipment
  myshebei: takes<{ item: { type: number } }>(),
}
type Table = typeof planned
declare module '@/core/screens' {
  interface Planned extends Table {}
}
