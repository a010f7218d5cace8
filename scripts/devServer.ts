import { join } from 'node:path'
import { createServer, type LogLevel } from 'vite'
import { serve } from '../demo/server'

/** The client straight from its sources, with hot reload, and a demo of its own. Port 0 takes any free one. */
export async function serveSources(port: number, logLevel: LogLevel) {
  const root = join(import.meta.dirname, '..')
  const demo = await serve(join(root, 'public'), 0)
  // that one file names the configuration server, and from there the client finds all others
  const proxy = { '/installation.json': { target: demo.url, changeOrigin: true } }
  const vite = await createServer({ root, logLevel, server: { host: '127.0.0.1', port, proxy } })
  await vite.listen()
  return { url: vite.resolvedUrls!.local[0], world: demo.world }
}
