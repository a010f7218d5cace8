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
  /** Asked of the deployment that runs the O&M edition. */
  om?: boolean
}
export type Handler = (params: Record<string, string>, world: World, call: Call) => unknown
/**
 * Answers by method and path: `'GET /bas/chooseTower': ({ lineId }, world) => ...`. A file in a feature's folder
 * exports those of the main server as `answers`, those of the maintenance cloud as `cloudAnswers`, and what else lies
 * on the main server's host as `otherAnswers`. What is returned goes out as JSON; a `Reply` goes out as it is.
 */
export type Answers = Record<string, Handler>
export type Server = 'main' | 'cloud' | 'other'

type Replacement = (params: Record<string, string>, world: World, call: Call, replaced: () => unknown) => unknown
const replacements = new WeakMap<Handler, Replacement>()
/** Takes over a request that another file answers, and leaves to `replaced()` the cases that are not its own. */
export function replacing(replacement: Replacement): Handler {
  const alone: Handler = (...asked) => replacement(...asked, () => new Reply(404))
  replacements.set(alone, replacement)
  return alone
}

/** One server's answers, from those of each file. Two for one request, or a replacement of none, is a mistake. */
export function joinAnswers(files: [file: string, answers?: Answers][]): Answers {
  const given = files.flatMap(([file, answers = {}]) =>
    Object.entries(answers).map(([key, handler]) => ({ file, key, handler, replacement: replacements.get(handler) })),
  )
  const joined: Answers = {}
  for (const { file, key, handler } of given.filter(one => !one.replacement)) {
    if (joined[key]) throw new Error(`${key} is answered twice: ${given.find(one => one.key === key)!.file}, ${file}`)
    joined[key] = handler
  }
  for (const { file, key, replacement } of given) {
    if (!replacement) continue
    const replaced = joined[key]
    if (!replaced) throw new Error(`${file} replaces ${key}, which nobody answers`)
    joined[key] = (...asked) => replacement(...asked, () => replaced(...asked))
  }
  return joined
}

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

/** Requests that need no session: what the client asks before anybody has logged in, and the logout. */
export const open = new Set([
  'POST /login',
  'POST /logout',
  'GET /sys/getInitSettings',
  'GET /getAppSetting',
  'GET /getAppVersion',
])
/** A feature names its own. */
export const openRequests = (...keys: string[]) => keys.forEach(key => open.add(key))
