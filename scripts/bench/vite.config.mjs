import { readdirSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { defineConfig, mergeConfig } from 'vite'
import client from '../../vite.config.ts'

/** The pages that the client is held against, and those that run a part of it alone, built as the client is. */
const pages = fileURLToPath(new URL('./pages/', import.meta.url))
const input = readdirSync(pages)
  .filter(name => name.endsWith('.html'))
  .map(name => pages + name)
export default mergeConfig(
  client,
  defineConfig({ root: pages, logLevel: 'error', build: { rollupOptions: { input } } }),
)
