import { context } from '@/core/context'
import { http, RequestFailed } from '@/core/http'
import type { Trouble } from '@/kit/upload/sending'

interface Transfer {
  /** "1" a file of a patrol on foot, "2" of a flight. */
  errorType: '1' | '2'
  /** Which file it was. */
  lines: string[]
  file: string
  /** The server that it was meant for. */
  base: string
  trouble: Trouble
  failure: unknown
}
const transferErrors = { connection: '3', cancelled: '4' }

/** Tells the administrators that a transfer failed, or that the storage could not be opened. Nobody waits for it. */
export function reportTransfer({ errorType, lines, file, base, trouble, failure }: Transfer) {
  function report(errorCode: string, errorException: string, httpStatus: string | number, target: string) {
    const about = { errorBody: lines.join('\n'), errorType, userName: context.user.empName }
    const params = { ...about, errorCode, errorException, httpStatus, errorSource: file, target }
    http({ method: 'post', url: '/patrolRecord/uploadErrorRecord', params, quiet: true }).catch(() => {})
  }
  if (trouble === 'storage') return report('1', '检测手机本地图片是否存在异常信息报错', '400', base)
  if (!(failure instanceof RequestFailed)) return
  const { status, body, url } = failure
  const code = trouble === 'cancelled' ? transferErrors.cancelled : transferErrors.connection
  const target = url.startsWith('/') ? base + url : url
  report(code, body.slice(0, 200) || trouble, status > 0 ? status : '', target)
}
