// Makes a fresh clone ready: installs the packages when they are missing or out of date, and finds a browser.
import { spawn, spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { once } from 'node:events'
import { existsSync, mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'

export const root = join(dirname(fileURLToPath(import.meta.url)), '..')
const stamp = join(root, 'node_modules', '.installed')
const cache = join(root, 'node_modules', '.cache')

export function installPackages() {
  const wanted = createHash('sha256')
    .update(readFileSync(join(root, 'package-lock.json')))
    .digest('hex')
  if (existsSync(stamp) && readFileSync(stamp, 'utf8') === wanted) return
  console.log('Installing packages ...')
  if (!succeeds('npm', ['ci', '--no-audit', '--no-fund', '--loglevel=error'])) process.exit(1)
  writeFileSync(stamp, wanted)
}

/** Runs a command in the project's folder; answers whether it succeeded. */
function succeeds(command, args, env = {}) {
  const { status, error } = spawnSync(command, args, {
    cwd: root,
    stdio: 'inherit',
    env: { ...process.env, ...env },
    shell: process.platform === 'win32',
  })
  if (error) console.error(`${command}: ${error.message}`)
  return status === 0
}
/** The same with a program of an installed package, by its file: "vite/bin/vite.js". */
export const attempt = (name, args, env) =>
  succeeds(process.execPath, [join(root, 'node_modules', ...name.split('/')), ...args], env)
/** Runs it, and stops here when it fails. */
export function tool(...command) {
  if (!attempt(...command)) process.exit(1)
}

/** From here on, this script can import the project's TypeScript. */
export const readTypeScript = async () =>
  (await import('tsx/esm/api')).register({ tsconfig: join(root, 'tsconfig.json') })

/** Serves a built client with the stand-in servers, on a free port; ends with `stop`. */
export async function startDemo(site) {
  const demo = spawn(process.execPath, [join(root, 'node_modules/tsx/dist/cli.mjs'), 'demo/main.ts'], {
    cwd: root,
    env: { ...process.env, PORT: '0', SITE: site },
  })
  demo.stderr.pipe(process.stderr)
  const url = await new Promise(resolve => demo.stdout.on('data', text => resolve(/http:\S+/.exec(text)?.[0])))
  return { url, stop: () => demo.kill() }
}

/** Builds the client unless the last build is of the same sources. */
export function build() {
  const tracked = ['src', 'public', 'index.html', 'vite.config.ts', 'package.json', 'package-lock.json']
  const hash = createHash('sha256')
  for (const file of listFiles(tracked).filter(name => !name.endsWith('.test.ts')))
    hash.update(file).update(readFileSync(join(root, file)))
  const now = hash.digest('hex')
  const last = join(cache, 'built')
  if (existsSync(join(root, 'dist', 'index.html')) && existsSync(last) && readFileSync(last, 'utf8') === now) return
  console.log('Building the client ...')
  tool('vite/bin/vite.js', ['build', '--logLevel', 'warn'])
  mkdirSync(cache, { recursive: true })
  writeFileSync(last, now)
}
export const listFiles = paths =>
  paths.flatMap(path => {
    if (!statSync(join(root, path)).isDirectory()) return path
    return listFiles(
      readdirSync(join(root, path))
        .sort()
        .map(name => join(path, name)),
    )
  })

// the first has no window, and takes a quarter less work
const names = ['chromium-headless-shell', 'chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable']
/** The path of a browser: that in CHROMIUM, or one on the PATH. */
export function findBrowser() {
  const search = names.map(name => `command -v ${name}`).join(' || ')
  return process.env.CHROMIUM || spawnSync('sh', ['-c', search], { encoding: 'utf8' }).stdout?.trim() || undefined
}
/** The same, once one is installed where apt can do so: much can be done meanwhile. */
export async function installBrowser() {
  const found = findBrowser()
  const canInstall = process.getuid?.() === 0 && spawnSync('apt-get', ['--version']).status === 0
  if (found || !canInstall) return found
  console.log('Installing Chromium ...')
  // an older Debian has the whole browser only
  const install = names.slice(0, 2).map(name => `apt-get install -y --no-install-recommends ${name} fonts-noto-cjk`)
  const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' }
  await once(spawn('sh', ['-c', `apt-get update; ${install.join(' || ')}`], { stdio: 'ignore', env }), 'close')
  return findBrowser()
}
