// Builds the client when its sources changed since the last build.
import { spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { ROOT } from './packages.mjs'

const SOURCES = ['src', 'public', 'index.html', 'vite.config.ts', 'package-lock.json']

/**
 * Tells a folder from a file by the error: reading a file as a folder gives ENOTDIR, and the path
 * itself is the answer. A missing path counts as empty. Tests are left out, so changing one causes
 * no build, and sorting keeps the hash independent of the reading order.
 */
function filesOf(path) {
  try {
    return readdirSync(join(ROOT, path), { recursive: true, withFileTypes: true })
      .filter((entry) => entry.isFile() && !/\.test\.tsx?$/.test(entry.name))
      .map((entry) => join(entry.parentPath, entry.name))
      .sort()
  } catch (error) {
    if (error.code === 'ENOENT') return []
    if (error.code === 'ENOTDIR') return [join(ROOT, path)]
    throw error
  }
}

function sourcesHash() {
  const hash = createHash('sha256')
  const built = Object.entries(process.env).filter(([name]) => name.startsWith('VITE_'))
  // VITE_ variables end up in the built client, so another value needs another build.
  hash.update(JSON.stringify(built.sort()))
  for (const file of SOURCES.flatMap(filesOf))
    hash.update(`\n${file.slice(ROOT.length)}\n`).update(readFileSync(file))
  return hash.digest('hex')
}

/**
 * Compares only the stamp, not the built files. It is removed before the build and written after a
 * successful one, so an interrupted build is done again.
 */
export function ensureClient() {
  const stamp = join(ROOT, 'dist/client.sha256')
  const hash = sourcesHash()
  try {
    if (readFileSync(stamp, 'utf8') === hash) return
  } catch {
    // Never built, or a build broke off.
  }
  console.log('Building the client …')
  rmSync(stamp, { force: true })
  const { status } = spawnSync(
    process.execPath,
    [join(ROOT, 'node_modules/vite/bin/vite.js'), 'build', '--logLevel', 'warn'],
    { cwd: ROOT, stdio: ['ignore', 'inherit', 'inherit'] },
  )
  // Also true if a signal ended the build, since the status is null then.
  if (status !== 0) {
    console.error('The client could not be built; see the lines above.')
    process.exit(1)
  }
  writeFileSync(stamp, hash)
}
