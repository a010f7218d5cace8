/** The parameters that ask for the warnings of one line and one month. Their names are a guess. */
export const scopeOf = (lineId = '', month = '') => ({ lineId, month })

/** The values of `ifGenerateTask`; only "0" is known. */
export const taskStates = [
  { value: '0', label: '未下达' },
  { value: '1', label: '已下达' },
  { value: '2', label: '暂不处理' },
]
