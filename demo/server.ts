import { readFile } from 'node:fs/promises'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import { extname, join, normalize, sep } from 'node:path'
import { gzipSync } from 'node:zlib'
import { type Answers, Reply, type Server, type UploadedFile } from './answers'
import { serveChat } from './chat/chat'
import { codesPage } from './codes'
import { menuPicture } from './icons'
import { phoneScript, withPhone } from './phone'
import { respond } from './respond'
import { makeWorld, type World } from './world'

/**
 * The stand-in servers in one process: the client itself, the configuration file server (`/config`), the main server
 * (`/qav/app`), what lies beside it (`/qav`, `/push`), the static files (`/static`), the chat (`/im`), and the
 * maintenance cloud (all other paths).
 */

const types: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json; charset=utf-8',
  '.webmanifest': 'application/manifest+json',
  '.wasm': 'application/wasm',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
}

/** In tests every menu picture is this pixel: for each SVG the browser would set up a whole document. */
const pixel = Buffer.from('R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7', 'base64')

export function services(host: string) {
  const [ip, port = '80'] = host.split(':')
  const server = (more = '', name = 'qav') =>
    `<address type="production" ip="${ip}" port="${port}" name="${name}" authPort="" ${more}/>`
  return `<?xml version="1.0" encoding="UTF-8"?>
<platform>
  <programs>
    <program title="泉城供电公司">${server()}<address type="test" ip="127.0.0.1" port="1" name="none"/></program>
    <program title="岱东省电力公司">${server('provincial="1"')}</program>
    <program title="泉城供电公司(VPN)">${server('vpn="1"')}</program>
    <program title="泉城供电公司(运检版)">${server('', 'qav-yj')}</program>
  </programs>
  <areas><country name="中国"/></areas>
</platform>`
}

async function body(request: IncomingMessage) {
  const parts: Buffer[] = []
  for await (const part of request) parts.push(part as Buffer)
  return Buffer.concat(parts)
}

/** The fields of a form. The values of a name that comes several times are joined by commas. */
export function readForm(text: string) {
  const form = new URLSearchParams(text)
  return Object.fromEntries([...form.keys()].map(name => [name, form.getAll(name).join(',')]))
}

/** Reads parameters, a JSON record or uploaded files, whichever the request carries. */
async function readBody(content: Uint8Array<ArrayBuffer>, type = '') {
  if (!type.startsWith('multipart/')) {
    const text = new TextDecoder().decode(content)
    if (type.includes('json')) return { params: {}, json: JSON.parse(text || 'null') as unknown, files: [] }
    return { params: readForm(text), files: [] }
  }
  const params: Record<string, string> = {}
  const files = []
  for (const [field, value] of await new Response(content, { headers: { 'content-type': type } }).formData()) {
    if (typeof value === 'string') params[field] = value
    else files.push({ field, name: value.name, type: value.type, content: new Uint8Array(await value.arrayBuffer()) })
  }
  return { params, files }
}

interface Came {
  method: string
  /** Full address. */
  url: string
  headers: Record<string, string | undefined>
  params?: Record<string, string>
  json?: unknown
  files?: UploadedFile[]
}
/** The server that an address belongs to, and the path that it is asked for. */
export function addressed(asked: string): { server: Server; path: string; om: boolean } {
  // the O&M deployment is the same servers under another name
  const path = asked.replace(/^\/qav-yj\b/, '/qav')
  const om = path !== asked
  const main = '/qav/app'
  if (path.startsWith(`${main}/`)) return { server: 'main', path: path.slice(main.length), om }
  return { server: /^\/(qav|push)\b/i.test(path) ? 'other' : 'cloud', path, om }
}

/** Everything the servers answer, the client's own files aside. */
export async function handle(came: Came, world: World, answers?: Record<Server, Answers>): Promise<Reply> {
  const url = new URL(came.url)
  const { origin } = url
  const path = decodeURIComponent(url.pathname)
  if (path === '/config/services.xml') return new Reply(200, services(url.host), 'text/xml; charset=utf-8')
  if (path === '/config/www/chcp.json')
    return new Reply(200, '{"release":"2026.12.26-1","isUpdateData":"0"}', types['.json'])
  if (path === '/installation.json') {
    // the demo has no terrain, imagery or point cloud for the globe
    const globe = { overview: [117, 36], tower: [117.05, 36.66], label: '220kV泉东线001#' }
    const vpn = { vpnUrlArray: ['vpn1.demo', 'vpn2.demo'], vpnPassword: 'demo' }
    const weather = { url: `${origin}/weather`, appid: '12345678', appsecret: 'demo1234' }
    const settings = { fileServerUrl: origin, ...vpn, globe, weather }
    return new Reply(200, JSON.stringify(settings), types['.json'])
  }
  if (path.startsWith('/static/menu/')) {
    if (process.env.VITEST) return new Reply(200, pixel, 'image/gif')
    return new Reply(200, menuPicture(decodeURIComponent(url.search.slice(1))), types['.svg'])
  }
  // the signatures of drone tickets lie under the main server's own address
  const stored = /^\/static(\/.*)/.exec(path) ?? /^\/qav[^/]*\/app(\/userfiles\/.*)/.exec(path)
  if (stored) {
    const file = world.uploads.get(stored[1])
    return file ? new Reply(200, file.content, file.type) : new Reply(404)
  }
  // the maintenance records fetch their pictures from the main server itself
  const picture = world.uploads.get(/^\/qav(?:-yj)?(?:\/app)?(\/.*)/.exec(path)?.[1] ?? '')
  if (picture) return new Reply(200, picture.content, picture.type)
  return respond(
    {
      method: came.method,
      ...addressed(path),
      params: { ...Object.fromEntries(url.searchParams), ...came.params },
      json: came.json,
      files: came.files,
      headers: came.headers,
      origin,
    },
    world,
    answers,
  )
}

/** What becomes of the servers' answers before they reach the phone: a test makes them late, or loses them (-1). */
type OnWay = (path: string, reply: Reply) => Reply | Promise<Reply>

async function answer(request: IncomingMessage, world: World, site: string, onWay: OnWay): Promise<Reply> {
  const url = new URL(request.url ?? '/', `http://${request.headers.host}`)
  const fromSite = request.method === 'GET' && (await siteFile(site, decodeURIComponent(url.pathname)))
  if (fromSite) return url.searchParams.has('phone') ? withPhone(fromSite) : fromSite
  if (url.pathname === '/phonePage.js') return phoneScript(world)
  if (url.pathname === '/codes') return codesPage(world)
  const came = await readBody(new Uint8Array(await body(request)), request.headers['content-type'])
  const headers = request.headers as Record<string, string>
  return onWay(url.pathname, await handle({ method: request.method ?? 'GET', url: url.href, headers, ...came }, world))
}

async function siteFile(site: string, path: string) {
  const file = normalize(join(site, path === '/' ? 'index.html' : path))
  if (!file.startsWith(site + sep)) return new Reply(403)
  try {
    return new Reply(200, await readFile(file), types[extname(file)] ?? 'application/octet-stream')
  } catch {
    return undefined
  }
}

/** Built files carry a hash in their names and never change: they are packed once, and a browser asks once. */
const packed = new Map<string, Uint8Array>()
function pack(body: string | Uint8Array, lasting?: string) {
  const known = lasting && packed.get(lasting)
  const zipped = known || gzipSync(body)
  if (lasting) packed.set(lasting, zipped)
  return zipped
}

function send(reply: Reply, request: IncomingMessage, response: ServerResponse) {
  // the answer gets lost on its way: before its first word the browser would ask once more
  if (reply.status < 0) return response.writeHead(200, { 'content-length': 9 }).write('{', () => response.destroy())
  const lasting = reply.status === 200 && request.url?.startsWith('/assets/') ? request.url : undefined
  // dozens of phones that test on one machine would wait for the packing, and gain nothing
  const zip =
    !process.env.VITEST &&
    /text|json|javascript|svg|wasm/.test(reply.type) &&
    String(request.headers['accept-encoding']).includes('gzip')
  response.writeHead(reply.status, {
    'content-type': reply.type,
    'cache-control': lasting ? 'public, max-age=31536000, immutable' : 'no-cache',
    // the client also runs from the shell's own address
    'access-control-allow-origin': '*',
    'access-control-allow-headers': '*, authorization, userid, content-type',
    ...(zip && { 'content-encoding': 'gzip' }),
  })
  response.end(zip ? pack(reply.body, lasting) : reply.body)
}

/** Serves the built client in `site` and all stand-in servers. */
export async function serve(site: string, port: number, world = makeWorld(), host = '127.0.0.1') {
  let onWay: OnWay = (_, reply) => reply
  const server = createServer((request, response) => {
    if (request.method === 'OPTIONS') return send(new Reply(204), request, response)
    answer(request, world, normalize(site), (path, reply) => onWay(path, reply)).then(
      reply => send(reply, request, response),
      failure => {
        // the page has gone in the middle of its request
        if (failure.code === 'ECONNRESET') return
        console.error(request.method, request.url, failure)
        send(new Reply(500, 'failed'), request, response)
      },
    )
  })
  serveChat(server, world)
  await new Promise<void>((resolve, reject) => server.once('error', reject).listen(port, host, resolve))
  const address = server.address() as { port: number }
  return {
    url: `http://${host}:${address.port}`,
    world,
    server,
    /** From here on, all answers go through this. */
    pass(through: OnWay) {
      onWay = through
    },
    close: () => server.close(),
  }
}
