// No server is known to speak these: see docs/servers/.

export const pictureTypes = [
  { value: '1', text: '班前会' },
  { value: '2', text: '安全措施' },
  { value: '3', text: '作业过程' },
  { value: '4', text: '完工现场' },
  { value: '5', text: '其他' },
]

/** By the `jdxStatus` of the wires that wait for it. */
export const wireOperations = [
  { value: '1', text: '装设' },
  { value: '2', text: '拆除' },
]

/** The `defectStatus` with which the report of a defect that is left open is asked for. */
export const leftOpen = '1'
