import type { FlightRecord } from '@/domain/local/flights'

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

  // detection
  jcWarningDetail: takes<{ yjLineId?: string; yjTowerNo?: string; jc_month: string }>(),

  // the photos of a flight
  uavDetail: takes<{ uavRecordItem: FlightRecord }>(),
  uavAutoFlightDetail: takes<{ uavRecordItem: FlightRecord }>(),
  patrolDetail: takes<{ patrolDetailItem: FlightRecord }>(),
  provincePatrolDetail: takes<{ patrolDetailItem: FlightRecord }>(),
  jxUavDetail_offline: takes<{ uavRecordItem: FlightRecord }>(),
  uavProvincialRecordDetail_offline: takes<{ uavRecordItem: FlightRecord }>(),
  patrolFinishDetail: takes<{ patrolDetailItem: { opid: string } }>(),
  provincePatrolFinishDetail: takes<{ patrolDetailItem: { opid: string } }>(),
}
type Table = typeof planned
declare module '@/core/screens' {
  interface Planned extends Table {}
}
