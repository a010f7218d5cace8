/** The states that follow "01", that of a new problem. They are a guess. */
export const laterStates = [
  { code: '02', label: '已生成缺陷' },
  { code: '03', label: '已忽略' },
]
export interface AssumedMembers {
  /** The day of the detection, under the name that the list's filter suggests. */
  surveydate?: string
}
