// Builds the client when its sources changed since the last build.
import { spawn } from 'node:child_process'
import { createHash } from 'node:crypto'
import { once } from 'node:events'
import {
  accessSync,
  constants,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  utimesSync,
  writeFileSync,
} from 'node:fs'
import { dirname, join, resolve } from 'node:path'
import { setTimeout } from 'node:timers/promises'
import { lockFolder } from '../backend/server/database/lock.ts'
import { userName } from '../backend/server/database/owner.ts'

const SOURCES = [
  'src',
  'public',
  'index.html',
  'vite.config.ts',
  'scripts/first-screen-chunks.ts',
  'scripts/preload-hints.ts',
  'package-lock.json',
]
const STAMP = 'dist/client.sha256'
const ASSETS = 'dist/client/assets'
/** Pages that are still open load scripts of the version that they began with. */
const PREVIOUS = 'dist/previous/assets'
/** A device may sleep through several updates. Ten versions take 200 MB. */
const KEPT_MS = 30 * 24 * 60 * 60_000
const KEPT_FILES = 10_000

function filesOf(path: string): string[] {
  const stats = statSync(path, { throwIfNoEntry: false })
  if (!stats) return []
  if (stats.isFile()) return [path]
  return readdirSync(path, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile() && !/\.test\.tsx?$/.test(entry.name))
    .map((entry) => join(entry.parentPath, entry.name))
    .sort()
}

function sourcesHash(): string {
  const hash = createHash('sha256')
  const buildSettings = Object.entries(process.env).filter(([name]) => name.startsWith('VITE_'))
  hash.update(JSON.stringify(buildSettings.sort()))
  for (const file of SOURCES.flatMap(filesOf)) hash.update(`\n${file}\n`).update(readFileSync(file))
  return hash.digest('hex')
}

async function build(...options: string[]): Promise<unknown> {
  const builder = spawn(
    process.execPath,
    ['node_modules/vite/bin/vite.js', 'build', '--logLevel', 'error', ...options],
    {
      stdio: ['ignore', 'inherit', 'inherit'],
      // Vite leaves another mode in the environment of a process that used it, and would build for that.
      env: { ...process.env, NODE_ENV: 'production' },
    },
  )
  process.once('exit', () => builder.kill())
  const [status] = await once(builder, 'exit')
  return status
}

const isBuilt = (hash: string) => existsSync(STAMP) && readFileSync(STAMP, 'utf8') === hash

/** A service may run as a user who reads the program and changes only its data. */
function refuseClosedFolder(): void {
  try {
    for (const folder of [dirname(STAMP), ASSETS, PREVIOUS].map((path) => resolve(path))) {
      mkdirSync(folder, { recursive: true })
      accessSync(folder, constants.W_OK)
    }
  } catch (error) {
    console.error(
      `The client of this version is not built yet, and the user ${userName()} can't build it: ${Object(error).message}. Run "npm run build" as a user who may write there, and start again.`,
    )
    process.exit(1)
  }
}

/** Several processes may be started from this folder at once: the first one builds for all. */
export async function ensureClient(): Promise<void> {
  const hash = sourcesHash()
  if (isBuilt(hash)) return
  refuseClosedFolder()
  let release = await lockFolder(dirname(STAMP))
  while (!release) {
    await setTimeout(500)
    release = await lockFolder(dirname(STAMP))
  }
  try {
    if (!isBuilt(hash)) await buildClient(hash)
  } finally {
    await release()
  }
}

/** Moves a version's files to those of the versions before it, and removes what has been out of use for long. */
export function setAsideAssets(assets: string, previous: string): void {
  if (!existsSync(assets)) return
  mkdirSync(previous, { recursive: true })
  const now = new Date()
  for (const name of readdirSync(assets)) {
    renameSync(join(assets, name), join(previous, name))
    utimesSync(join(previous, name), now, now)
  }
  const files = readdirSync(previous).map((name) => join(previous, name))
  const byAge = files
    .map((file) => ({ file, usedAt: statSync(file).mtimeMs }))
    .sort((one, other) => other.usedAt - one.usedAt)
  for (const [at, { file, usedAt }] of byAge.entries())
    if (at >= KEPT_FILES || usedAt < now.getTime() - KEPT_MS) rmSync(file)
}

async function buildClient(hash: string): Promise<void> {
  console.log('Building the client …')
  // What an interrupted build has left is no version that anybody has open.
  if (existsSync(STAMP)) setAsideAssets(ASSETS, PREVIOUS)
  mkdirSync(PREVIOUS, { recursive: true })
  rmSync(STAMP, { force: true })
  // One after the other, since the builder lets nobody build beside it.
  if ((await build()) !== 0 || (await build('--ssr', 'src/shell/first-view.tsx')) !== 0) {
    console.error(
      'The client could not be built; see the lines above. After an update, the earlier version can still be started.',
    )
    process.exit(1)
  }
  writeFileSync(STAMP, hash)
}
