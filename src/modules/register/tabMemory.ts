import { context } from '@/core/context'

type Remembered = string | number
declare module '@/core/context' {
  interface Context {
    /** The tab of the user's own defects, and the one to show next, which a tap on a row writes. */
    myDefectType?: Remembered
    myDefectType2?: Remembered
    /** The same of all lists of reviews. */
    shenheType?: Remembered
    shenheType2?: Remembered
    /** The tab of the hazard report: "1" the form, "2" the user's own hazards. */
    onclickTypeFx?: '1' | '2'
  }
}
export type Memory = 'myDefectType' | 'shenheType'

/** The tab that a list shows when the user comes to it: the one that a tapped row has named, else the last. */
export function takeTab(memory: Memory) {
  const tab = String(context[`${memory}2`] || context[memory]) === '2' ? '2' : '1'
  context[memory] = tab
  context[`${memory}2`] = '1'
  return tab
}
