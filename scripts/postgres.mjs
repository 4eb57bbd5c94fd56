// A PostgreSQL server for the tests alone: its files in a folder that goes with it, reached over loopback.
import { spawn, spawnSync } from 'node:child_process'
import { chownSync, existsSync, mkdtempSync, readdirSync, rmSync } from 'node:fs'
import { createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

const HOME = '/usr/lib/postgresql'

/** The oldest installed version that the schema is written for, so that nothing newer slips in. */
export function postgresBinaries() {
  const versions = existsSync(HOME) ? readdirSync(HOME).map(Number) : []
  const version = versions
    .filter((one) => one >= 15 && existsSync(join(HOME, String(one), 'bin/initdb')))
    .sort((a, b) => a - b)[0]
  return version ? join(HOME, String(version), 'bin') : null
}

const freePort = () =>
  new Promise((done) => {
    const probe = createServer().listen(0, '127.0.0.1', () => {
      const { port } = probe.address()
      probe.close(() => done(port))
    })
  })

const idOf = (flag) => Number(spawnSync('id', [flag, 'postgres'], { encoding: 'utf8' }).stdout)

export async function startPostgres() {
  const binaries = postgresBinaries()
  const folder = mkdtempSync(join(tmpdir(), 'merovant-postgres-'))
  // The server refuses to run as root, whom Debian's package gives the user postgres for it.
  const user = process.getuid?.() === 0 ? { uid: idOf('-u'), gid: idOf('-g') } : {}
  if (user.uid) chownSync(folder, user.uid, user.gid)
  const options = { ...user, cwd: folder, env: { ...process.env, LC_ALL: 'C.UTF-8' } }
  const made = spawnSync(
    join(binaries, 'initdb'),
    ['--pgdata=data', '--username=postgres', '--auth=trust', '--encoding=UTF8', '--no-sync'],
    { ...options, encoding: 'utf8' },
  )
  if (made.status !== 0) throw new Error(`PostgreSQL could not make its folder: ${made.stderr}`)
  const port = await freePort()
  const settings = {
    port,
    listen_addresses: '127.0.0.1',
    unix_socket_directories: '',
    fsync: 'off',
    synchronous_commit: 'off',
    full_page_writes: 'off',
    max_connections: 300,
  }
  const server = spawn(
    join(binaries, 'postgres'),
    ['-D', 'data', ...Object.entries(settings).flatMap(([name, value]) => ['-c', `${name}=${value}`])],
    { ...options, stdio: ['ignore', 'ignore', 'pipe'] },
  )
  let log = ''
  await new Promise((ready, fail) => {
    server.stderr.on('data', (text) => {
      log += text
      if (log.includes('ready to accept connections')) ready()
    })
    server.once('exit', () => fail(new Error(`PostgreSQL did not start: ${log}`)))
  })
  return {
    url: `postgres://postgres@127.0.0.1:${port}/postgres`,
    stop: async () => {
      const ended = new Promise((done) => server.once('exit', done))
      server.kill('SIGINT')
      await ended
      rmSync(folder, { recursive: true, force: true })
    },
  }
}
