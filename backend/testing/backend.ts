import { createClient, type SupabaseClient } from '@supabase/supabase-js'
import ws from 'ws'
import type { Database as Tables } from '../../src/foundation/backend/database.ts'
import { createApp } from '../server/app.ts'
import type { Backend, Mail } from '../server/backend.ts'
import { makeKeys } from '../server/keys.ts'
import { readSettings } from '../server/settings.ts'
import { openTestDatabase, type TestDatabase } from './database.ts'

export interface TestBackend extends Backend {
  /** The mails sent so far, oldest first. */
  mails: Mail[]
  fetch: typeof fetch
  /** A separate client, as a browser would have; with the public key unless another is given. */
  client(key?: string): SupabaseClient<Tables>
  close(): Promise<void>
}

/** The whole backend in this process, on a fresh copy of the empty schema unless a database is given. */
export async function openTestBackend(existingDatabase?: TestDatabase): Promise<TestBackend> {
  const { database, folder, close } = existingDatabase ?? (await openTestDatabase())
  const mails: Mail[] = []
  const backend: Backend = {
    database,
    settings: readSettings({ DATA_DIR: folder, PUBLIC_URL: 'http://merovant.test', OUTBOUND_LOOPBACK: 'on' }),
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
    close,
  }
}

/** Another process on the same database. It shares nothing else that a process keeps in its memory. */
export async function openSecondProcess({ database, settings, keys }: TestBackend): Promise<TestBackend> {
  const second = await openTestBackend({
    database: Object.create(database),
    folder: settings.dataDir,
    close: async () => {},
  })
  Object.assign(second.keys, keys)
  return second
}
