// A PostgreSQL server for the tests alone: its files in a folder that goes with it, reached over loopback.
import { execFileSync } from 'node:child_process'
import { chownSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { holdPort } from './free-port.ts'
import { findPostgres } from './tools.ts'

export interface PostgresServer {
  url: string
  stop(): Promise<void>
}

const idOf = (flag: string) => Number(execFileSync('id', [flag, 'postgres'], { encoding: 'utf8' }))

export async function startPostgres(extraSettings: Record<string, string> = {}): Promise<PostgresServer> {
  const programs = findPostgres()
  if (!programs) throw new Error('PostgreSQL is not installed')
  const folder = mkdtempSync(join(tmpdir(), 'merovant-postgres-'))
  // The server refuses to run as root; Debian's package brings the user postgres for it.
  const user = process.getuid?.() === 0 ? { uid: idOf('-u'), gid: idOf('-g') } : {}
  if (user.uid) chownSync(folder, user.uid, user.gid)
  const options = { ...user, cwd: folder, env: { ...process.env, LC_ALL: 'C.UTF-8' } }
  execFileSync(
    join(programs, 'initdb'),
    ['--pgdata=data', '--username=postgres', '--auth=trust', '--encoding=UTF8', '--no-sync'],
    { ...options, stdio: ['ignore', 'ignore', 'inherit'] },
  )
  const { port, release } = await holdPort()
  await release()
  const settings = {
    port,
    listen_addresses: '127.0.0.1',
    unix_socket_directories: '',
    fsync: 'off',
    synchronous_commit: 'off',
    full_page_writes: 'off',
    max_connections: 300,
    ...extraSettings,
  }
  const control = (...rest: string[]) =>
    execFileSync(join(programs, 'pg_ctl'), ['--pgdata=data', '--silent', '--wait', ...rest], {
      ...options,
      stdio: 'ignore',
    })
  const settingFlags = Object.entries(settings).map(([name, value]) => `-c ${name}='${value}'`)
  control('start', '--log=log', `--options=${settingFlags.join(' ')}`)
  return {
    url: `postgres://postgres@127.0.0.1:${port}/postgres`,
    stop: async () => {
      control('stop', '--mode=immediate')
      rmSync(folder, { recursive: true, force: true })
    },
  }
}
