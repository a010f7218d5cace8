// npm run dev: the client with hot reload, against the stand-in servers. A change in demo/ needs a new start.
import { installPackages, readTypeScript } from './setup.mjs'

installPackages()
await readTypeScript()
const { serveSources } = await import('./devServer.ts')
const { whoLogsIn } = await import('../demo/welcome.ts')
const { url, world } = await serveSources(Number(process.env.PORT ?? 5173), 'info')
console.log(`\n  ${url}\n\n${whoLogsIn(world)}`)
