import { context } from '@/core/context'
import { dayText, formatDay, getNowDate } from '@/core/dates'
import { toast } from '@/core/feedback'
import { allPages, earlierThan, type IsLast, rowsWith } from '@/kit/list'
import { textOf } from '@/kit/form'
import { sentTexts, type Sheet, type SheetRow, sheetsPage, shownTexts } from './requests'

export const listOf = (joined: string | string[] | undefined) => textOf(joined).split(',').filter(Boolean)

/** What the form holds of a sheet in the list; without a row, what a new sheet begins with. */
export function sheetOf(row?: SheetRow): Sheet {
  const { id: taskHand, empName } = context.user
  const sheet: Partial<SheetRow> = row ?? { manipulationHand: empName, inspectDateStr: getNowDate() }
  // the list finds a user's sheets by his id in `taskHand`
  const members = { taskHand, inspectDateStr: dayText(row?.inspectDate), ...sheet }
  const texts = [...sentTexts, ...shownTexts].map(key => [key, textOf(members[key])])
  return {
    ...Object.fromEntries(texts),
    arrRecordPics: listOf(row?.arrRecordPics),
    checkTowerIds: listOf(row?.checkTowers),
    checkLineIds: listOf(row?.checkLineTowers),
    signPath: textOf(row?.uavRecordIssue?.picPath),
    signName: textOf(row?.uavRecordIssue?.picName),
  }
}

/** The sheet as the list has it now. If the list no longer has it, or is refused, the user is told. */
export async function storedSheet(id: string) {
  // the user has found it in this list, however far down
  const row = (await allPages(sheetsPage, row => row.id === id, Infinity)).rows?.find(sheet => sheet.id === id)
  if (!row) toast('保存失败！', 'middle')
  return row && sheetOf(row)
}

const twoMonths = 60 * 86_400_000
/**
 * Finds a new sheet whose answer got lost, by its number; `day` is when it went out. A sheet is written soon after its
 * flight: the list is read back to the flights of two months before.
 */
export async function sheetsOf(recordCode: string, day: string) {
  if (!recordCode) return { refused: '' }
  const oldest = formatDay(new Date(new Date(day).getTime() - twoMonths))
  const isEarlier = earlierThan(oldest, ({ inspectDate }: SheetRow) => inspectDate)
  const isLast: IsLast<SheetRow> = (row, rows) => row.recordCode === recordCode || isEarlier(row, rows)
  return rowsWith(await allPages(sheetsPage, isLast), { recordCode })
}
