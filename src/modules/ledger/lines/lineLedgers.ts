import { context } from '@/core/context'
import { choose } from '@/core/feedback'
import { goto } from '@/core/screens'

/** A line as the ledgers hand it on. */
export interface LineRef {
  lineId: string
  lineName?: string
  towerId?: string
  [field: string]: any
}
declare module '@/core/context' {
  interface Context {
    /** The line whose tower or equipment ledger opens next. */
    sbItem?: LineRef
    /**
     * The record a ledger form opens on, written just before: its `id`, its line, and the mode `show` ("0" add, "1"
     * view, "2" modify, "3" replace the record `beforeId`); from a change application also `dsjTzApply` and
     * `histoicFlowList`.
     */
    item_detail?: Record<string, any>
  }
}

/** Crossings know their line from the parameter alone, and are told which of their two lists is meant. */
const crossings: Record<string, string> = { dsjJcglJiaokuaTaizhang: 'JCKY', dsjAccrossList: 'SK' }

/** Opens another ledger of a line by its state. `always` hands the line over to the crossing lists too. */
export function openLineLedger(state: string, line: LineRef, always = false) {
  const type = crossings[state]
  if (!type || always) context.sbItem = line
  goto(state, type ? { item: line, type } : { item: line })
}

/** The ledgers of a line, by the names that users know. */
export const ledgerMenu = [
  ['杆塔', 'towerTaiZhangList'],
  ['导线', 'DaoxianList'],
  ['地线', 'GroundLineList'],
  ['金具', 'HardwareList'],
  ['绝缘子', 'InsulatorList'],
  ['交跨', 'dsjJcglJiaokuaTaizhang'],
  ['三跨', 'dsjAccrossList'],
  ['附属设施', 'LineAssessoList'],
  ['避雷器', 'BileiqiList'],
  ['在线装置', 'OnlineMonitorList'],
  ['设备变更', 'BaseChangeList'],
]
/** Asks which equipment of a line the user wants to see. */
export async function getSbMenu(row: LineRef) {
  const index = await choose(
    '',
    ledgerMenu.map(([text]) => ({ text })),
  )
  if (index === undefined || !row?.lineId) return
  const state = ledgerMenu[index][1]
  if (index > 0) return openLineLedger(state, { lineId: row.lineId }, true)
  // the towers want the line's whole row
  context.sbItem = row
  goto(state, { item: row, type: 'tower' })
}
