import { fileURLToPath } from 'node:url'
import type { TestProject } from 'vitest/node'
import { serve } from '../../demo/server'

/** One demo for all browser tests, on a free port. */
export default async function start(project: TestProject) {
  const { url, close } = await serve(fileURLToPath(new URL('../../dist', import.meta.url)), 0)
  project.provide('url', url)
  return close
}
declare module 'vitest' {
  export interface ProvidedContext {
    url: string
  }
}
