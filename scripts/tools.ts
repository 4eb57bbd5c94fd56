// What the tests need beside the packages: a browser, and a PostgreSQL server to start.
import { execFileSync, spawn } from 'node:child_process'
import { once } from 'node:events'
import { accessSync, constants, existsSync, readdirSync } from 'node:fs'
import { delimiter, join } from 'node:path'

// First the one without a window, which opens a page in a third of the time.
const BROWSERS = [
  'chromium-headless-shell',
  'chromium',
  'chromium-browser',
  'google-chrome',
  'google-chrome-stable',
]
const DEBIAN = '/usr/lib/postgresql'
const PACKAGES = [
  'chromium-headless-shell',
  'fonts-liberation',
  'postgresql-15',
  'postgresql-15-plpgsql-check',
]

function onPath(name: string): string | null {
  for (const folder of (process.env.PATH ?? '').split(delimiter)) {
    try {
      accessSync(join(folder, name), constants.X_OK)
      return join(folder, name)
    } catch {
      // Not in this folder.
    }
  }
  return null
}

/** The browser of this machine; Playwright's own is never downloaded. */
export function findChromium(): string | null {
  return process.env.CHROMIUM || BROWSERS.map(onPath).find((path) => path) || null
}

/** The binaries of the oldest version that the schema is written for, so that nothing newer slips in. */
export function findPostgres(): string | null {
  const versions = existsSync(DEBIAN) ? readdirSync(DEBIAN).map(Number) : []
  const [oldest] = versions.filter((version) => version >= 15).sort((a, b) => a - b)
  if (oldest && existsSync(`/usr/share/postgresql/${oldest}/extension/plpgsql_check.control`))
    return join(DEBIAN, String(oldest), 'bin')
  const configuration = onPath('pg_config')
  if (!configuration) return null
  const readConfiguration = (option: string) =>
    execFileSync(configuration, [option], { encoding: 'utf8' }).trim()
  const checks = existsSync(join(readConfiguration('--sharedir'), 'extension/plpgsql_check.control'))
  return checks && Number.parseInt(readConfiguration('--version').replace(/\D+/, ''), 10) >= 15
    ? readConfiguration('--bindir')
    : null
}

async function aptGet(...command: string[]): Promise<void> {
  const program = spawn('apt-get', command, {
    stdio: ['ignore', 'ignore', 'inherit'],
    env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
  })
  const [code] = await once(program, 'exit')
  if (code !== 0) throw new Error(`apt-get ${command[0]} failed; see the lines above.`)
}

/** Installs what is missing where that is allowed; otherwise says what to install. */
export async function ensureTools(): Promise<void> {
  if (findChromium() && findPostgres()) return
  if (process.getuid?.() === 0 && onPath('apt-get')) {
    console.log('Installing Chromium and PostgreSQL …')
    await aptGet('update')
    await aptGet('install', '-y', '--no-install-recommends', ...PACKAGES)
    if (findChromium() && findPostgres()) return
  }
  throw new Error(
    `The tests need Chromium and PostgreSQL 15 with plpgsql_check. On Debian: sudo apt-get install ${PACKAGES.join(' ')}`,
  )
}
