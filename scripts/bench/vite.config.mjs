import { fileURLToPath } from 'node:url'
import { defineConfig, mergeConfig } from 'vite'
import client from '../../vite.config.ts'

/** Builds the page of `--mode` alone, as the client is built, so that no page shares its files with another. */
export default defineConfig(({ mode }) => {
  const root = fileURLToPath(new URL('./pages/', import.meta.url))
  const page = { root, logLevel: 'error', build: { rollupOptions: { input: `${root}${mode}.html` } } }
  // only the client itself has a service worker
  const plugins = client.plugins.flat().filter(({ name }) => !name.startsWith('vite-plugin-pwa'))
  // and only the client is divided into parts (see `parts` there)
  const build = { ...client.build, rolldownOptions: undefined }
  return mergeConfig({ ...client, plugins, build }, page)
})
