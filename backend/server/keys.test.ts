/*
 * Exercises agreeOnKeys with and without a PostgreSQL address in the settings. For agreeOnKeys it
 * matters only whether that address is set: its queries go to the test database that open passes
 * in. Each test makes keys with a first call and measures later calls, in the same folder or
 * another, against them.
 */
import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { openTestDatabase } from '../testing/database.ts'
import { agreeOnKeys } from './keys.ts'
import { readSettings, StartError } from './settings.ts'

const isNew = true

async function open(databaseUrl: string) {
  const { database, folder, close } = await openTestDatabase()
  onTestFinished(close)
  return {
    file: join(folder, 'keys.json'),
    keysOf: (subfolder: string, isNew: boolean, secret = '') =>
      agreeOnKeys(
        readSettings({ DATA_DIR: join(folder, subfolder), DATABASE_URL: databaseUrl, SECRET_KEY: secret }),
        database,
        isNew,
      ),
  }
}

test('processes on one server have the same keys, and one with others is refused', async () => {
  const { file, keysOf } = await open('postgres://db.example/shop')
  const first = await keysOf('', isNew)
  expect(await keysOf('', !isNew)).toEqual(first)
  // This folder has no keys.json, so the secret alone has to give equal keys: the tokens are
  // signed with fixed times.
  expect(await keysOf('elsewhere', !isNew, first.secret)).toEqual(first)

  await expect(keysOf('elsewhere', !isNew)).rejects.toThrow(/SECRET_KEY/)
  await rm(file)
  // With the file gone, only the fingerprint in the database can expose the other secret.
  const refusal = await keysOf('', !isNew, 'x'.repeat(43)).catch((error) => error)
  expect(refusal).toBeInstanceOf(StartError)
  expect(refusal.message).not.toContain(first.secret)
})

test('a data folder keeps the keys that its credentials were stored with', async () => {
  const { file, keysOf } = await open('')
  const first = await keysOf('', isNew)
  expect(await keysOf('', !isNew, first.secret)).toEqual(first)
  await expect(keysOf('', !isNew, 'x'.repeat(43))).rejects.toThrow(/SECRET_KEY/)

  await rm(file)
  // Without file and secret, an installation that isn't new must not get fresh keys.
  await expect(keysOf('', !isNew)).rejects.toThrow(/missing/)
  expect(await keysOf('', !isNew, first.secret)).toEqual(first)
})
