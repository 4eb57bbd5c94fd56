import { cp, mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createClient, type SupabaseClient } from '@supabase/supabase-js'
import ws from 'ws'
import type { Database as Tables } from '../../src/foundation/database.ts'
import { createApp } from '../server/app.ts'
import type { Backend, Mail } from '../server/backend.ts'
import { openEmbedded } from '../server/embedded.ts'
import { makeKeys } from '../server/keys.ts'
import { readSettings } from '../server/settings.ts'
import { snapshotFolder, snapshotName } from './prepare.ts'
import { openServerCopy, TEST_SERVER } from './server.ts'

export interface TestBackend extends Backend {
  /** The mails sent so far, oldest first. */
  mails: Mail[]
  fetch: typeof fetch
  /** A client of its own, as the program in a browser would hold one; with the public key unless another is given. */
  client(key?: string): SupabaseClient<Tables>
  close(): Promise<void>
}

async function openCopy(folder: string) {
  const copy = join(folder, 'database')
  await cp(snapshotFolder(), copy, { recursive: true })
  const database = await openEmbedded(copy, ['shared_buffers=4MB', 'fsync=off'])
  return { database, remove: async () => {} }
}

/** The whole backend in this process, on a fresh copy of the empty schema. */
export async function openTestBackend(): Promise<TestBackend> {
  const folder = await mkdtemp(join(tmpdir(), 'merovant-'))
  const { database, remove } = TEST_SERVER
    ? await openServerCopy(TEST_SERVER, snapshotName())
    : await openCopy(folder)
  const mails: Mail[] = []
  const backend: Backend = {
    database,
    settings: readSettings({ DATA_DIR: folder, PUBLIC_URL: 'http://merovant.test' }),
    keys: await makeKeys(),
    sendMail: async (mail) => void mails.push(mail),
  }
  const app = createApp(backend)
  const answer: typeof fetch = async (input, init) => app.fetch(new Request(input, init))
  return {
    ...backend,
    mails,
    fetch: answer,
    client: (key = backend.keys.anon) =>
      createClient<Tables>('http://merovant.test', key, {
        global: { fetch: answer },
        auth: { persistSession: false, autoRefreshToken: false },
        realtime: { transport: ws as never },
      }),
    close: async () => {
      await database.close()
      await remove()
      await rm(folder, { recursive: true, force: true })
    },
  }
}
