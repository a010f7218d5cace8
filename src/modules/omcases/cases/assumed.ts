// Values that no real server is known to speak; docs/servers/ lists them.

/** The `type` of a flow record, which may be left out. */
export const flowTypes = [
  { value: '1', label: '现场跟踪' },
  { value: '2', label: '隐患处理' },
]
/** Codes of `typeOfSelect`, taken over from the older review lists: their to-do has the code "7" too. */
export const selectors = { all: '6', open: '4' }

/**
 * The dictionaries of the audit's questions, by the numbers under which the steps name them. The numbers of a step are
 * known; which dictionary a number stands for is assumed.
 */
export const dictList = {
  0: 'MAJOR_TYPE',
  1: 'DEFECT_TYPE',
  3: 'report_danger',
  5: 'defect_danger_range',
  7: 'RECORD_TYPE_SH',
  8: 'DANGER_AGREED_DISAGREED',
}
