import { context } from '@/core/context'

type Remembered = string | number
declare module '@/core/context' {
  interface Context {
    /** The tab of the user's own defects. */
    myDefectType?: Remembered
    /** The tab that is shown next time: a tap on a row sets it. */
    myDefectType2?: Remembered
    /** The same of the reviews; the list of acceptance reviews remembers its tab there too. */
    shenheType?: Remembered
    shenheType2?: Remembered
    /** The tab of the hazard report: "1" the form, "2" the user's own hazards. */
    onclickTypeFx?: '1' | '2'
  }
}
export type Memory = 'myDefectType' | 'shenheType'

/** The tab that a list shows when the user comes to it: the first, or that of the row from which he comes back. */
export function takeTab(memory: Memory) {
  const tabOfRow = context[`${memory}2`]
  // before the first opening `tabOfRow` is empty: only then does the tab count that a report has asked for
  const tab = String(tabOfRow || context[memory]) === '2' ? '2' : '1'
  context[memory] = tab
  // for the next time, unless a tap on a row sets it
  context[`${memory}2`] = '1'
  return tab
}
