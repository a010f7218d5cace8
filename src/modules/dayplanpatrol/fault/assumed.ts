/** Whether the fault was found. Servers take "1"; what they take for "no" is not known. */
export const foundCodes = [
  { value: '1', label: '已发现' },
  { value: '0', label: '未发现' },
]
export const isFound = (code?: string) => String(code) !== '0'

type Order = { patrolStatus?: string }
/** How far an order is: its status is read as the words that a lineman sees. One that says something else offers both steps. */
export const isUnsigned = ({ patrolStatus = '' }: Order) => /[待未]签/.test(patrolStatus)
export const isClosed = ({ patrolStatus }: Order) => patrolStatus === '已消单'
