// Runs scripts/NAME.ts, after installing the packages where they are missing or older than package-lock.json.
// Node's own modules only: there may be nothing else yet. An old Node must get as far as the version check.
import { spawnSync } from 'node:child_process'
import { readFileSync } from 'node:fs'
import nodeModule from 'node:module'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'

const ROOT = fileURLToPath(new URL('..', import.meta.url))
const [name] = process.argv.slice(2)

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

function stop(line) {
  console.error(line)
  process.exit(1)
}

const [major, minor] = process.versions.node.split('.').map(Number)
if (major < 20 || (major === 20 && minor < 19))
  stop(`Node.js 20.19 or newer is needed; this is ${process.versions.node}. Get it from https://nodejs.org`)
if (!upToDate(name !== 'start')) {
  console.log('Installing packages …')
  const { status } = spawnSync('npm', ['ci', '--include=dev', '--loglevel=error'], {
    cwd: ROOT,
    stdio: ['ignore', 'inherit', 'inherit'],
    shell: process.platform === 'win32',
  })
  if (status !== 0) stop('The packages could not be installed; see the lines above.')
}
process.chdir(ROOT)
const { register } = await import('tsx/esm/api')
register()
nodeModule.register('./packages-hook.mjs', import.meta.url)
await import(`./${name}.ts`)
