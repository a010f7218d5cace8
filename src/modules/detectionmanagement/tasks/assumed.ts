/** What a dispatcher has given out a task with. No server is known to tell its executor; what does not come is not shown. */
export interface AssumedOrder {
  /** The deadline. */
  dispatcheDateStr?: string
  /** "带梯子". */
  remarks?: string
}
