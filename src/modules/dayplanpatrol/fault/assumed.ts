/** Whether the fault was found. Servers take "1"; what they take for "no" is not known. */
export const foundCodes = [
  { value: '1', label: '已发现' },
  { value: '0', label: '未发现' },
]
export const isFound = (code?: string) => String(code) !== '0'
