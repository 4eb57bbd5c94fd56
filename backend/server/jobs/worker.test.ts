/*
 * Runs workers as real child processes on a test database, to show what survives a kill and that
 * two workers share the jobs without overlap. Progress is read from outside, from the files in the
 * outbox or from the tables. With `TEST_DATABASE_URL` set the processes connect to a server;
 * otherwise one process at a time opens the embedded database's folder.
 */
import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { readdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { openTestDatabase, type TestDatabase } from '../../testing/database.ts'
import { databaseOn } from '../../testing/prepare.ts'
import { markComplete } from '../database/schema.ts'

const JOBS = 1000
const SERVER = process.env.TEST_DATABASE_URL
const PATIENCE = { timeout: 300_000 }

let opened: TestDatabase
const processes: ChildProcess[] = []

async function kill(child: ChildProcess): Promise<void> {
  // `kill` returns false for a process that has already ended. Its exit event is past, and waiting
  // for it would never end.
  if (child.kill('SIGKILL')) await once(child, 'exit')
}

beforeEach(async () => {
  opened = await openTestDatabase()
  await markComplete(opened.database)
})
afterEach(async () => {
  // The processes must be gone before their database is closed or its folder removed.
  await Promise.all(processes.splice(0).map(kill))
  await opened.close()
})

async function start(): Promise<ChildProcess> {
  // On a server the child has to be told which database this test was given.
  const [named] = SERVER
    ? await opened.database.query<{ name: string }>('select current_database() as name')
    : []
  const child = spawn(process.execPath, ['--import=tsx', 'backend/testing/worker-process.ts'], {
    env: {
      PATH: process.env.PATH,
      DATABASE_URL: SERVER && named ? databaseOn(SERVER, named.name) : '',
      DATA_DIR: opened.folder,
    },
    stdio: ['ignore', 'ignore', 'inherit'],
  })
  processes.push(child)
  return child
}

test(
  'a process that is killed in the middle of 1,000 jobs does the rest after a restart',
  PATIENCE,
  async () => {
    const { database, folder } = opened
    await database.query(
      `select app.enqueue('mail.send', jsonb_build_object('to', n || '@mail.example', 'subject', 'Hi', 'text', 'Hi'))
     from generate_series(1, ${JOBS}) n`,
    )
    if (!SERVER) {
      // The embedded database's folder passes to the process.
      await database.close()
      // The database is closed already, so only the folder is left for `afterEach` to remove.
      opened.close = () => rm(folder, { recursive: true })
    }
    // The outbox may not exist yet, which counts as nothing sent.
    const sent = async () => (await readdir(join(folder, 'outbox')).catch(() => [])).length

    const first = await start()
    await expect.poll(sent, PATIENCE).toBeGreaterThan(100)
    await kill(first)
    // Had the first process finished everything, the restart would prove nothing.
    expect(await sent()).toBeLessThan(JOBS)

    // On a database server the killed process's jobs wait until their leases have run out.
    if (SERVER) await database.query(`update app.jobs set run_at = run_at - interval '1 minute'`)
    await start()
    await expect.poll(sent, PATIENCE).toBe(JOBS)
  },
)

test.runIf(SERVER)('two processes on one server never run the same job', PATIENCE, async () => {
  const { database } = opened
  await database.script('create table runs (n integer, pid integer)')
  await database.query(`select app.enqueue('test.note-run', to_jsonb(n)) from generate_series(1, ${JOBS}) n`)
  await start()
  await start()
  await expect.poll(async () => (await database.query('select from app.jobs')).length, PATIENCE).toBe(0)
  // As many runs as distinct numbers means that no job ran twice; two pids mean that both
  // processes took part.
  expect(
    await database.query(
      'select count(*) as runs, count(distinct n) as jobs, count(distinct pid) as pids from runs',
    ),
  ).toEqual([{ runs: JOBS, jobs: JOBS, pids: 2 }])
})
