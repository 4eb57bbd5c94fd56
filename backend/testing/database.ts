import { randomBytes } from 'node:crypto'
import { cpSync } from 'node:fs'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Database } from '../server/database/database.ts'
import { openEmbedded } from '../server/database/embedded.ts'
import { openRemote } from '../server/database/remote.ts'
import { databaseOn, emptyFolder, snapshotFolder, templateDatabase } from './prepare.ts'

export interface TestDatabase {
  database: Database
  /** A data folder for this database alone. */
  folder: string
  close(): Promise<void>
}

/**
 * A database of its own for one test file, with the present schema or without a table. It is embedded unless
 * TEST_DATABASE_URL names a server.
 */
export async function openTestDatabase(tables: 'schema' | 'none' = 'schema'): Promise<TestDatabase> {
  const server = process.env.TEST_DATABASE_URL
  const folder = await mkdtemp(join(tmpdir(), 'merovant-'))
  const removeFolder = () => rm(folder, { recursive: true, force: true })
  if (server) {
    const name = `test_${randomBytes(8).toString('hex')}`
    const maintain = async (sql: string) => {
      const maintenance = await openRemote(server)
      await maintenance.query(sql)
      await maintenance.close()
    }
    await maintain(
      `create database ${name} template ${tables === 'schema' ? templateDatabase() : 'template0'}`,
    )
    const database = await openRemote(databaseOn(server, name))
    return {
      database,
      folder,
      close: async () => {
        await database.close()
        await maintain(`drop database ${name} with (force)`)
        await removeFolder()
      },
    }
  }
  // For thousands of small files the asynchronous copy takes five times as long.
  cpSync(tables === 'schema' ? snapshotFolder() : emptyFolder(), join(folder, 'database'), {
    recursive: true,
  })
  return openDataFolder(folder)
}

/** The embedded database of a program that has ended, on a copy of its data folder. */
export async function openCopyOf(dataFolder: string): Promise<TestDatabase> {
  const folder = await mkdtemp(join(tmpdir(), 'merovant-'))
  cpSync(dataFolder, folder, { recursive: true })
  return openDataFolder(folder)
}

async function openDataFolder(folder: string): Promise<TestDatabase> {
  const database = await openEmbedded(join(folder, 'database'), ['shared_buffers=4MB', 'fsync=off'])
  return {
    database,
    folder,
    close: async () => {
      await database.close()
      await rm(folder, { recursive: true, force: true })
    },
  }
}
