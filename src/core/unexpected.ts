import { PhoneFault } from '@/plugins/phone'
import { showToastTop } from './feedback'
import { RequestFailed } from './http'

/** Whether a failure's words mean a full phone; the browser then lets the database's writes fail (IOERR). */
export const isFull = (message: string) => /SQLITE_FULL|SQLITE_IOERR|quota/i.test(message)

/** For whatever goes wrong in a screen and is not caught there: tells the user, unless he has been told. */
export function unexpected(failure: unknown) {
  if (failure instanceof RequestFailed) return
  if (failure instanceof PhoneFault) return showToastTop(failure.message)
  console.error(failure)
  const text = String((failure as Error)?.message ?? failure)
  if (isFull(text)) showToastTop('手机存储空间不足，记录未保存，请清理后重试!')
  else if ((failure as Error)?.name === 'DatabaseFailed') showToastTop(`SELECT error: ${text}`)
  else showToastTop('操作未完成，请重试!')
}
