// Runs scripts/NAME.ts, after installing the packages where they are missing or older than package-lock.json.
// Node's own modules only: there may be nothing else yet. An old Node must get as far as the version check.
import { spawn } from 'node:child_process'
import { existsSync, mkdirSync, readFileSync, renameSync, rmSync } from 'node:fs'
import nodeModule from 'node:module'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'

const ROOT = fileURLToPath(new URL('..', import.meta.url))
const PACKAGES = join(ROOT, 'node_modules')
/** The packages of the version before, until those of this one are installed. */
const EARLIER = join(ROOT, '.cache/earlier-packages')
const [name] = process.argv.slice(2)
/** What a server runs; the rest also needs the development packages. */
const IN_USE = ['start', 'move', 'operator']

const packagesOf = (file) => {
  try {
    return JSON.parse(readFileSync(join(ROOT, file), 'utf8')).packages
  } catch {
    return {}
  }
}

/** npm writes what it has installed beside the packages, in the lock file's own form. */
function upToDate(withDevelopment) {
  const installed = packagesOf('node_modules/.package-lock.json')
  return Object.entries(packagesOf('package-lock.json')).every(
    ([path, wanted]) =>
      path === '' ||
      (installed[path]
        ? installed[path].version === wanted.version
        : wanted.optional || wanted.devOptional || (wanted.dev && !withDevelopment)),
  )
}

/** npm deletes all packages before it fetches others, and without a connection no version could be started then. */
function setPackagesAside() {
  try {
    mkdirSync(join(ROOT, '.cache'), { recursive: true })
    rmSync(EARLIER, { recursive: true, force: true })
    renameSync(PACKAGES, EARLIER)
  } catch {
    // There are none yet, or the system doesn't let them be moved.
  }
}

function putPackagesBack() {
  if (!existsSync(EARLIER)) return
  rmSync(PACKAGES, { recursive: true, force: true })
  renameSync(EARLIER, PACKAGES)
}

/**
 * Resolves to whether npm has installed the packages. It ends with this program: after Ctrl-C it would go on for a
 * minute, and then delete what the next start has installed.
 */
function install() {
  const isWindows = process.platform === 'win32'
  const end = () => isWindows || process.kill(-npm.pid, 'SIGKILL')
  const signals = ['SIGHUP', 'SIGINT', 'SIGTERM']
  for (const signal of signals) process.on(signal, end)
  const npm = spawn('npm', ['ci', '--include=dev', '--loglevel=error'], {
    cwd: ROOT,
    stdio: ['ignore', 'inherit', 'inherit'],
    shell: isWindows,
    // A group of its own, to end with all that it has started. Windows has none: there, its end is awaited.
    detached: !isWindows,
  })
  return new Promise((resolve) => {
    npm.on('error', () => resolve(false))
    npm.on('close', (status) => {
      for (const signal of signals) process.off(signal, end)
      resolve(status === 0)
    })
  })
}

function stop(line) {
  console.error(line)
  process.exit(1)
}

const [major, minor] = process.versions.node.split('.').map(Number)
if (major < 20 || (major === 20 && minor < 19))
  stop(`Node.js 20.19 or newer is needed; this is ${process.versions.node}. Get it from https://nodejs.org`)
// An installation that was interrupted has no list of what it installed.
if (!existsSync(join(PACKAGES, '.package-lock.json'))) putPackagesBack()
if (!upToDate(!IN_USE.includes(name))) {
  console.log('Installing packages …')
  setPackagesAside()
  if (!(await install())) {
    putPackagesBack()
    stop(
      'The packages could not be installed; see the lines above. After an update, the earlier version can still be started.',
    )
  }
  rmSync(EARLIER, { recursive: true, force: true })
}
process.chdir(ROOT)
const { register } = await import('tsx/esm/api')
register()
nodeModule.register('./packages-hook.mjs', import.meta.url)
await import(`./${name}.ts`)
