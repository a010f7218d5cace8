import { cpSync, readFileSync } from 'node:fs'
import { join, posix } from 'node:path'
import { fileURLToPath } from 'node:url'
import vue from '@vitejs/plugin-vue'
import type { Plugin } from 'vite'
import { VitePWA } from 'vite-plugin-pwa'
import { configDefaults, defineConfig } from 'vitest/config'
import { BaseSequencer } from 'vitest/node'

/** A hint to the browser: it compiles the client's first file while that arrives, not function by function later. */
const compileAhead: Plugin = {
  name: 'compile-ahead',
  generateBundle: {
    order: 'post',
    handler(_options, bundle) {
      for (const file of Object.values(bundle)) {
        if (file.type === 'chunk' && (file.isEntry || file.name === 'login'))
          file.code = `//# allFunctionsCalledOnLoad\n${file.code}`
      }
    },
  },
}

/**
 * Writes the styles of the first screen into the page, which is then drawn with them at once. Their link stays, but
 * disabled: by it a later screen that needs them sees that they are there. Loaded again, they would override what has
 * come since.
 */
const firstStyles: Plugin = {
  name: 'first-styles',
  transformIndexHtml: {
    order: 'post',
    handler(html, { bundle = {} }) {
      return html.replace(/<link rel="stylesheet"[^>]*href="\.\/([^"]+)">/, (link, file: string) => {
        const sheet = bundle[file]
        return sheet?.type === 'asset' ? `<style>${sheet.source}</style>${link.replace('>', ' disabled>')}` : link
      })
    },
  },
}

/**
 * The component library writes its icon font into a style sheet that every screen waits for, and names a foreign host
 * beside it. As a file of our own it loads while the page is already there.
 */
const iconFont: Plugin = {
  name: 'icon-font',
  generateBundle: {
    order: 'post',
    handler(_options, bundle) {
      const font = /src:url\(data:font\/woff2;[^,]*,([^)]+)\)[^;}]*/
      for (const sheet of Object.values(bundle)) {
        if (sheet.type !== 'asset' || typeof sheet.source !== 'string') continue
        sheet.source = sheet.source.replace(font, (_, content: string) => {
          const file = this.emitFile({ type: 'asset', name: 'icons.woff2', source: Buffer.from(content, 'base64') })
          return `src:url(${posix.basename(this.getFileName(file))})`
        })
      }
    },
  },
}

/** A page names the blocks of `src/kit/blocks.ts` without importing them: the import is added here. */
const blocks: Plugin = {
  name: 'blocks',
  transform: {
    // the core lies below the blocks
    filter: { id: /\/src\/(?!core\/).*\.vue/, code: 'resolveComponent' },
    handler(code) {
      const imports = new Set<string>()
      // with `true` the compiler means the page itself, where it has the block's name: `search.vue` shows a `Search`
      const resolved = code.replace(/_resolveComponent\("(\w+)"(?:, true)?\)/g, (call, name: string) => {
        const source = blockSources.get(name)
        if (!source) return call
        imports.add(`import { ${source.exported} as _${name} } from '${source.file}';`)
        return `_${name}`
      })
      return { code: [...imports].join('') + resolved, map: null }
    },
  },
}
const blockList = readFileSync(new URL('src/kit/blocks.ts', import.meta.url), 'utf8')
const blockSources = new Map(
  [...blockList.matchAll(/^export \{([^}]+)\} from '([^']+)'/gm)].flatMap(([, names, from]) =>
    [...names.matchAll(/(default as )?(\w+)/g)].map(([, isDefault, name]) => [
      name,
      { exported: isDefault ? 'default' : name, file: from.replace(/^\./, '@/kit') },
    ]),
  ),
)

/** A page that imports a component of the library gets that component's styles with it, ahead of its own. */
const componentStyles: Plugin = {
  name: 'component-styles',
  transform: {
    filter: { id: /\/src\/.*\.(vue|ts)($|\?vue&type=script)/, code: 'vant' },
    handler(code) {
      const withStyles = (line: string, names: string) => `${line};${names.split(',').flatMap(stylesOf).join('')}`
      return { code: code.replace(/import \{([^}]+)\} from ['"]vant['"]/g, withStyles), map: null }
    },
  },
}
/** The imports of the style sheets of "Field" or "Field as VanField", and of the components that it is made of. */
function stylesOf(imported: string) {
  const name = /^\s*([A-Z]\w+)/.exec(imported)?.[1]
  if (!name) return []
  const folder = `vant/es/${name.replace(/\B[A-Z]/g, '-$&').toLowerCase()}/style`
  const list = readFileSync(new URL(`node_modules/${folder}/index.mjs`, import.meta.url), 'utf8')
  return [...list.matchAll(/"(.+\.css)"/g)].map(([, sheet]) => `import '${posix.join(folder, sheet)}';`)
}

interface Modules {
  getModuleInfo(id: string): Record<'importedIds' | 'dynamicallyImportedIds', readonly string[]> | null
}
const componentSheet = /(?<=\/vant\/es\/[\w-]+\/index)\.css$/
const large = /node_modules\/(ol|echarts|pinyin-pro|qrcode|barcode-detector|@sqlite.org|signature_pad)\//
/**
 * Names the file of the build that a module goes into. A phone fetches and keeps a few files of some size, not a
 * thousand small ones: the login, the core that loads behind it, the home, what works in the background, the blocks, and
 * one for each feature. Only what needs a large library stays apart.
 */
function parts() {
  const source = (file: string) => fileURLToPath(new URL(`./src/${file}`, import.meta.url))
  let [login, core, restoring, home, background] = [0, 0, 0, 0, 0].map(() => new Set<string>())

  return (id: string, modules: Modules) => {
    const importsOf = (kind: 'importedIds' | 'dynamicallyImportedIds', module: string) =>
      modules.getModuleInfo(module)?.[kind] ?? []
    function needs(module: string) {
      // the library's index names every component; those that a page shows are told by the style sheets it imports.
      // DatePicker, TimePicker, Area and Form have none of their own: the home must not import them
      if (module.endsWith('/vant/es/index.mjs')) return []
      return componentSheet.test(module) ? [module.replace(componentSheet, '.mjs')] : importsOf('importedIds', module)
    }
    /** The modules with all that they need. */
    function allOf(files: readonly string[], found = new Set<string>()) {
      for (const file of files) {
        if (found.has(file)) continue
        found.add(file)
        allOf(needs(file), found)
      }
      return found
    }
    if (!login.size) {
      login = allOf([source('main.ts')])
      core = allOf([source('begin.ts'), source('core/signingIn.ts')])
      // asked for while the user types his name: the home does not come with it
      restoring = allOf([source('core/lateWrites.ts')])
      home = allOf([source('modules/index.ts'), source('modules/home/index.vue')])
      const starters = [...home].filter(file => file.endsWith('/background.ts'))
      background = allOf(starters.flatMap(file => importsOf('dynamicallyImportedIds', file)))
    }
    if (login.has(id) || id.includes('rolldown/runtime')) return 'login'
    if (core.has(id)) return 'core'
    if (restoring.has(id)) return 'restoring'
    if (home.has(id)) return 'home'
    if (background.has(id)) return 'background'
    // the kinds of acceptance measurement are as large as a feature, and few users need them
    if (/\/src\/domain\/measure\/(kinds\/|definitions)/.test(id)) return 'measurements'
    const [, feature] = /\/src\/modules\/([^/]+)\/./.exec(id) ?? []
    if (feature) return `feature-${feature}`
    if (id.includes('/vant/')) return 'blocks'
    if (!/\/src\/(domain|kit)\//.test(id)) return null
    const needsLarge = [...allOf([id])].some(file => large.test(file))
    return needsLarge ? null : 'blocks'
  }
}

/** The globe library comes ready built and finds its own workers and pictures: its folder is served as `globe/`. */
const globeFolder = 'node_modules/cesium/Build/Cesium'
const globeLibrary: Plugin = {
  name: 'globe-library',
  configureServer: ({ middlewares }) =>
    void middlewares.use((request, _response, next) => {
      request.url = request.url?.replace(/^\/globe\//, `/${globeFolder}/`)
      next()
    }),
  writeBundle({ dir = 'dist' }) {
    for (const part of ['Cesium.js', 'Assets', 'ThirdParty', 'Widgets', 'Workers'])
      cpSync(new URL(`${globeFolder}/${part}`, import.meta.url), join(dir, 'globe', part), { recursive: true })
  },
}

/** Builds the service worker, with the list of this build's files in it, as `sw.js`. */
const keptFiles = VitePWA({
  strategies: 'injectManifest',
  srcDir: 'src',
  filename: 'sw.js',
  // src/plugins/keptFiles.ts registers it, after the first screen; the manifest lies in public/
  injectRegister: false,
  manifest: false,
  injectManifest: { globPatterns: ['**/*'], globIgnores: ['installation.json', 'globe/**'], rollupFormat: 'iife' },
})

/** The test that opens every screen takes longest by far, then the roads: all others run beside them. */
class LongestFirst extends BaseSequencer {
  override async sort(files: Parameters<BaseSequencer['sort']>[0]) {
    const isLongest = ({ moduleId }: (typeof files)[number]) =>
      Number(/\/(every-screen|gone|roads)\.test/.test(moduleId))
    return (await super.sort(files)).sort((a, b) => isLongest(b) - isLongest(a))
  }
}

/** Those of a feature lie in its folder. */
const browserTests = ['src/**/*.browser.test.ts', 'test/e2e/**/*.test.ts']

export default defineConfig({
  plugins: [vue(), blocks, componentStyles, firstStyles, iconFont, compileAhead, globeLibrary, keptFiles],
  // the client lies beside its servers in the demo and in the app package of the shell: relative addresses serve both
  base: './',
  resolve: { alias: { '@': fileURLToPath(new URL('./src', import.meta.url)) } },
  worker: { format: 'es' },
  build: {
    target: 'chrome109',
    chunkSizeWarningLimit: 2000,
    reportCompressedSize: false,
    rolldownOptions: {
      // `parts` decides what comes with what, not the kind of an import
      checks: { ineffectiveDynamicImport: false },
      output: {
        codeSplitting: {
          includeDependenciesRecursively: false,
          groups: [{ name: parts(), debugName: 'parts' }],
        },
      },
    },
    modulePreload: {
      // these browsers load modules ahead by themselves
      polyfill: false,
    },
  },
  optimizeDeps: { exclude: ['@sqlite.org/sqlite-wasm'] },
  test: {
    // a request that failed has told the user and stops its screen; the client swallows it, and so do its tests
    onUnhandledError: error => error.name !== 'RequestFailed',
    sequence: { sequencer: LongestFirst },
    projects: [
      {
        extends: true,
        test: {
          name: 'unit',
          maxWorkers: '100%',
          sequence: { groupOrder: 1 },
          testTimeout: 30_000,
          // files share workers: `test/setup.ts` gives each a client of its own
          isolate: false,
          // a wait ends as soon as its condition holds: only a fault meets this limit, not a busy machine
          expect: { poll: { timeout: 20_000, interval: 10 } },
          environment: 'happy-dom',
          setupFiles: ['test/setup.ts'],
          include: ['{src,demo,test}/**/*.test.ts'],
          exclude: [...configDefaults.exclude, ...browserTests],
        },
      },
      {
        extends: true,
        test: {
          name: 'browser',
          // a browser works on several cores: with as many browsers as cores, all together take longer
          maxWorkers: '60%',
          environment: 'node',
          // files share workers here too, and with them the demo's code: each has a world of its own
          isolate: false,
          setupFiles: ['test/e2e/setup.ts'],
          include: browserTests,
          // limits for faults alone: a machine that is busy, or stands still for a while, fails no test
          testTimeout: 900_000,
          expect: { poll: { timeout: 120_000 } },
          hookTimeout: 120_000,
          // the rounds of `every-screen` share one browser
          maxConcurrency: 10,
        },
      },
    ],
  },
})
