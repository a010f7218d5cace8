import { type Context, context } from '@/core/context'
import { choose } from '@/core/feedback'
import { goto } from '@/core/screens'
import type { LineRef } from '@/domain/towers/records'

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
] as const
export type LineLedger = (typeof ledgerMenu)[number][1]

/** Opens a ledger of a line. With a `towerId`, the list of crossings begins with those at that tower. */
export function openLineLedger(state: LineLedger, line: LineRef & { towerId?: string }) {
  if (state === 'dsjJcglJiaokuaTaizhang') goto(state, { item: line, type: 'JCKY' })
  else if (state === 'dsjAccrossList') goto(state, { item: line, type: 'SK' })
  else goto(state, { sbItem: line })
}
/** Asks which equipment of a line the user wants to see. */
export async function getSbMenu({ lineId, lineName }: LineRef) {
  const index = await choose(
    '',
    ledgerMenu.map(([text]) => ({ text })),
  )
  if (index !== undefined && lineId) openLineLedger(ledgerMenu[index][1], { lineId, lineName })
}

declare module '@/core/context' {
  interface Context {
    /** The line on which each remembered search was made. */
    searchedLines?: Partial<Record<keyof Context, string>>
  }
}
/**
 * Returns `member`, in which the context remembers a search. A search that was made on another line is forgotten first:
 * it would hide rows of this one.
 */
export function keptOnLine<Member extends keyof Context>(member: Member, lineId: string) {
  if (context.searchedLines?.[member] !== lineId) Reflect.deleteProperty(context, member)
  context.searchedLines = { ...context.searchedLines, [member]: lineId }
  return member
}
