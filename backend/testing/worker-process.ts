// The server's worker in a process of its own, without the endpoints, for tests that kill it or start two.
import { z } from 'zod'
import { openDatabase } from '../server/database/open-database.ts'
import { defineJob } from '../server/jobs/job.ts'
import { discoverJobs, registryOf } from '../server/jobs/registry.ts'
import { startWorker } from '../server/jobs/worker.ts'
import { makeKeys } from '../server/keys.ts'
import { createMailer } from '../server/mail/mail.ts'
import { readSettings } from '../server/settings.ts'

const settings = readSettings(process.env)
const { database } = await openDatabase(settings, console.log)

const noteRun = defineJob({
  name: 'test.note-run',
  payload: z.number(),
  async run(n) {
    await database.query('insert into runs (n, pid) values ($1, $2)', [n, process.pid])
    // No job ends before the other process has one too, so the two really compete.
    let processes = 0
    while (processes < 2) processes = (await database.query('select distinct pid from runs')).length
  },
})

await startWorker(
  { database, settings, keys: await makeKeys(), sendMail: createMailer(settings) },
  registryOf([...(await discoverJobs()), noteRun]),
)
