import { existsSync, readdirSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'
import { pathToFileURL } from 'node:url'
import type { Page } from 'playwright-core'
import type { World } from '../demo/world'
import { downloadAll, putRows } from './browserDownloads'
import type { Sample } from './samples'

export interface Opening {
  name: string
  /** Where its table lies, below `src/modules`. */
  folder: string
  as: string
  /** It is made for work without a network. */
  offline: boolean
  params: (world: World) => object
  /** Puts on the phone what the state is to show. */
  prepare: (page: Page, world: World) => Promise<void>
}

const modules = join(import.meta.dirname, '../src/modules')
const exported = async (folder: string, name: string) => {
  const file = join(modules, folder, `${name}.ts`)
  return existsSync(file) ? (await import(/* @vite-ignore */ pathToFileURL(file).href))[name] : {}
}

/** Every state, with the person and the parameters of its sample. */
export async function allStates() {
  const files = readdirSync(modules, { recursive: true, encoding: 'utf8' }).sort()
  const states: Opening[] = []
  for (const folder of files.filter(file => basename(file) === 'screens.ts').map(dirname)) {
    const samples: Record<string, Sample | undefined> = await exported(folder, 'samples')
    for (const [name, { offline = false }] of Object.entries<{ offline?: boolean }>(
      await exported(folder, 'screens'),
    )) {
      const { as = 'wangfang', params = {}, downloaded, rows = {} } = samples[name] ?? {}
      async function prepare(page: Page, world: World) {
        if (downloaded) await downloadAll(page)
        await putRows(page, typeof rows === 'function' ? rows(world) : rows)
      }
      states.push({
        name,
        folder,
        as,
        offline,
        prepare,
        params: world => (typeof params === 'function' ? params(world) : params),
      })
    }
  }
  return states
}
