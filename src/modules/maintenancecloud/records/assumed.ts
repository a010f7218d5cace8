// No server is known to speak these: see docs/servers/.

export const pictureTypes = [
  { value: '1', text: '班前会' },
  { value: '2', text: '安全措施' },
  { value: '3', text: '作业过程' },
  { value: '4', text: '完工现场' },
  { value: '5', text: '其他' },
]

/** What is done with a wire. `value` is the `jdxStatus` of the wires that wait for it. */
export const wireOperations = [
  { value: '1', text: '装设' },
  { value: '2', text: '拆除' },
]

/** The `defectStatus` that tells the defect report that the crew leaves the defect open. */
export const leftOpen = '1'
