import { answers as all } from '.'
import { type Call, open, Reply, type Server } from './answers'
import type { World } from './world'

export interface Asked {
  server: Server
  method: string
  /** The path; for the main server without its "/qav/app". */
  path: string
  params: Record<string, string>
  json?: any
  files?: Call['files']
  headers: Record<string, string | undefined>
  origin: string
  om?: boolean
}

/** Answers one request from the world; a caller without a session of its own is refused, as the real servers do. */
export async function respond(asked: Asked, world: World, answers = all): Promise<Reply> {
  const key = `${asked.method.toUpperCase()} ${asked.path}`
  const answer = answers[asked.server][key]
  if (!answer) {
    const missed = `${key} on the ${asked.server} server`
    console.warn(`nobody answers ${missed}`)
    world.unanswered.push(missed)
    return new Reply(404, `nobody answers ${missed}`)
  }
  const userId = world.sessions.get(asked.headers.authorization ?? '')
  if (!open.has(key) && (!userId || asked.headers.userid !== userId)) return new Reply(401, 'no session')
  const { headers, json, files = [], origin, om } = asked
  const got = await answer(asked.params, world, {
    user: userId ? world.person(userId) : undefined,
    headers,
    json,
    files,
    origin,
    om,
  })
  if (got instanceof Reply) return got
  return new Reply(200, typeof got === 'string' ? got : JSON.stringify(got ?? null), 'application/json; charset=utf-8')
}
