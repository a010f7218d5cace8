import type { Person, World } from './world'

/** A file that came up with a request. */
export interface UploadedFile {
  field: string
  name: string
  type: string
  content: Uint8Array
}
/** What an answer may want to know beside the parameters. */
export interface Call {
  /** Who asks; nobody before the login. */
  user?: Person
  headers: Record<string, string | undefined>
  /** The record of a JSON body. */
  json?: any
  files: UploadedFile[]
  /** Address of this server as the client reaches it, without a trailing slash. */
  origin: string
}
export type Handler = (params: Record<string, string>, world: World, call: Call) => unknown
/**
 * One feature's answers by method and path: `'GET /bas/chooseTower': ({ lineId }, world) => ...`. The path is the one
 * the client's `http` and `jxHttp` are given. What is returned goes out as JSON; a `Reply` goes out as it is.
 */
export type Answers = Record<string, Handler>

export class Reply {
  constructor(
    readonly status: number,
    readonly body: string | Uint8Array = '',
    readonly type = 'text/html; charset=utf-8',
  ) {}
}

/** Rows of one page, in the envelope that most lists of the main server use. */
export function page<R>(rows: R[], pageNo: unknown, pageSize: unknown, status = '0') {
  const size = Number(pageSize) || 8
  const from = (Math.max(1, Number(pageNo) || 1) - 1) * size
  return { status, t: { list: rows.slice(from, from + size), count: rows.length } }
}
export const yes = (t?: unknown, status = '0') => ({ status, t })
export const no = (flag: string, status = '9') => ({ status, flag })

/** Requests that need no session: what the client asks before anybody has logged in. */
export const open = new Set([
  'POST /login',
  'POST /logout',
  'GET /sys/getInitSettings',
  'GET /getAppSetting',
  'GET /getAppVersion',
])
/** A feature names its own. */
export const openRequests = (...keys: string[]) => keys.forEach(key => open.add(key))
