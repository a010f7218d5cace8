import { alert } from '@/core/feedback'

/** The stock of one material in one area, and how much is to be issued from there. */
export interface AreaRow {
  materialRkRecord: { wzId: string; mAreaId: string; mArea?: string; nowNums: number | string }
  pNums?: number | string
}
/** The quantities that the approver has entered for one material, by storage area. */
export interface Entered {
  wzId: string
  mrListDataList: { mAreaId: string; pNums?: number | string }[]
}

export const wholeNumber = (count: unknown) => parseInt(String(count)) || 0
const tooMany = (row: AreaRow) => wholeNumber(row.pNums) > Number(row.materialRkRecord.nowNums)
const refuse = () => void alert('提示', '拟发数量不可超过库存数量！')
const concerns = (entry: Entered, rows: AreaRow[]) => rows.some(row => row.materialRkRecord.wzId === entry.wzId)
const enteredFor = (entry: Entered, row: AreaRow) =>
  entry.mrListDataList.find(({ mAreaId }) => mAreaId === row.materialRkRecord.mAreaId)

/** Puts the quantities that were entered before into the rows. One that the stock no longer has becomes 0. */
export function putBack(rows: AreaRow[], mrListData: Entered[]) {
  for (const entry of mrListData.filter(earlier => concerns(earlier, rows))) {
    for (const row of rows) {
      const quantity = enteredFor(entry, row)
      if (!quantity) continue
      row.pNums = wholeNumber(quantity.pNums)
      if (!tooMany(row)) continue
      refuse()
      row.pNums = 0
    }
  }
}

/** A quantity above the stock is replaced by the one that was entered for that area before. */
export function checkNums(edited: AreaRow, mrListData: Entered[]) {
  if (!tooMany(edited)) return
  refuse()
  const entry = mrListData.find(({ wzId }) => wzId === edited.materialRkRecord.wzId)
  edited.pNums = wholeNumber(entry && enteredFor(entry, edited)?.pNums)
  // the stock may have fallen below that one too
  if (tooMany(edited)) edited.pNums = 0
}
