import type { Line, Tower } from '@/domain/towers/records'
import type { StoredFile } from '@/kit/record/storedFiles'

/** What the statistics panels show, and the lists behind them. */

export interface LineFigures extends Partial<Line> {
  lineLength?: string
  towerCount?: number
  whTeamName?: string
  runDate?: string
  startLocation?: string
  endLocation?: string
}
export interface TowerFigures {
  basCTower?: Tower & {
    pylonModel?: string
    nominalHeight?: string
    pylonHeight?: string
    spanLength?: string
    dsjTower?: { tyTime?: string }
  }
  /** The conductor and the ground line that hang on it. */
  daoxianId?: string
  groundLineId?: string
  picList?: StoredFile[]
}
/** The `tjtype` by which a station's or a tower's records are asked for. */
export const recordsOf = { lines: 1, towers: 3, staff: 4, patrols: 5 } as const
/** How many lines, towers, people and posts (all, small and central ones) a station has. */
export type StationCount = 'linecou' | 'towercou' | 'usercou' | 'yzcou' | 'yzsmallcou' | 'yzcentercou'
export interface StationFigures extends Partial<Record<StationCount, number | string>> {
  officeId?: string
  officeName?: string
}

export interface ProblemNote {
  id: string
  towerName?: string
  qtRemarks?: string
  qtSourceStr?: string
  discoveryTime?: string
}
export interface PatrolRecord {
  opusername?: string
  intimeStr?: string
  outtimeStr?: string
}
export interface Clearance {
  kywName?: string
  ifhgName?: string
  surveydate?: string
}
export interface DangerSummary {
  id: string
  recordRemarks?: string
  recordStartTimeStr?: string
}
