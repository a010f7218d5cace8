import { fileURLToPath } from 'node:url'
import type { TestProject } from 'vitest/node'
import { serve } from '../../demo/server'

/** One demo for all browser tests, on a free port; SITE names another build of the client. */
export default async function start(project: TestProject) {
  const site = process.env.SITE ?? fileURLToPath(new URL('../../dist', import.meta.url))
  const { url, close } = await serve(site, 0)
  project.provide('url', url)
  return close
}
declare module 'vitest' {
  export interface ProvidedContext {
    url: string
  }
}
