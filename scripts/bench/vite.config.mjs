import { fileURLToPath } from 'node:url'
import { defineConfig, mergeConfig } from 'vite'
import client from '../../vite.config.ts'

/** Builds the page of `--mode` alone, as the client is built: no page shares its files with another. */
export default defineConfig(({ mode }) => {
  const root = fileURLToPath(new URL('./pages/', import.meta.url))
  return mergeConfig(client, { root, logLevel: 'error', build: { rollupOptions: { input: `${root}${mode}.html` } } })
})
