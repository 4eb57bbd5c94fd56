import { existsSync } from 'node:fs'
import { cp, rename, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { type Settings, StartError } from '../settings.ts'
import type { Database } from './database.ts'
import { openEmbedded } from './embedded.ts'
import { vacuumChangedTables } from './housekeeping.ts'
import { openRemote } from './remote.ts'
import { ensureSchema, holdsOlderSchema, RowsDontFit, schemaScript } from './schema.ts'

/** The usual 128 MB are laid out at every start, which takes a second and speeds up nothing here. */
export const MEMORY = ['shared_buffers=32MB', 'max_wal_size=128MB']
/** A commit is on the disk before it is answered, so that a power cut loses no sale. */
const IN_USE = [...MEMORY, 'fsync=on', 'wal_sync_method=fsync']

export const databaseFolder = ({ dataDir }: Pick<Settings, 'dataDir'>) => join(dataDir, 'database')

interface Opened {
  database: Database
  /** New and without a row: the demo shop belongs in it. */
  fresh: boolean
}

/** Opens the configured database and migrates it to the current schema. `tell` gets the messages for the console. */
export async function openDatabase(
  settings: Settings,
  tell: (line: string) => void,
  script = schemaScript(),
): Promise<Opened> {
  const { database, fresh, kept } = await (settings.databaseUrl
    ? onServer(settings.databaseUrl, script)
    : inFolder(databaseFolder(settings), tell, script))
  if (kept) tell(`Rows that found no place in the new tables are kept in the database's schema ${kept}.`)
  return { database, fresh }
}

async function onServer(url: string, script: string) {
  const database = await openRemote(url).catch((error: Error) => {
    throw new StartError(`The server at DATABASE_URL can't be reached: ${error.message}`)
  })
  try {
    return { database, ...(await ensureSchema(database, script)) }
  } catch (error) {
    await database.close()
    if (error instanceof Error && 'code' in error && error.code === '42501')
      throw new StartError(`DATABASE_URL must name a superuser: ${error.message}`)
    if (!(error instanceof RowsDontFit)) throw error
    throw new StartError(`The database at DATABASE_URL was left as it is: ${error.message}`)
  }
}

async function inFolder(folder: string, tell: (line: string) => void, script: string) {
  if (!existsSync(folder)) {
    // A folder that was broken off while being made must not be taken for a database.
    const making = `${folder}.new`
    await rm(making, { recursive: true, force: true })
    await (await openEmbedded(making, MEMORY)).close()
    await rename(making, folder)
  }
  let database = await openEmbedded(folder, IN_USE)
  const copy = `${folder}.before-update`
  try {
    const older = await holdsOlderSchema(database, script)
    if (older) {
      tell('Bringing the database up to date …')
      await database.close()
      await rm(copy, { recursive: true, force: true })
      await cp(folder, copy, { recursive: true })
      database = await openEmbedded(folder, IN_USE)
    }
    const done = await ensureSchema(database, script)
    await vacuumChangedTables(database)
    if (older) tell(`The database was brought up to date; its state before that is kept in ${copy}.`)
    return { database, ...done }
  } catch (error) {
    await database.close()
    if (!(error instanceof RowsDontFit)) throw error
    const aside = `${folder}.${new Date().toISOString().slice(0, 19).replaceAll(':', '-')}`
    await rename(folder, aside)
    await rm(copy, { recursive: true, force: true })
    tell(`The rows of an older version don't fit this one (${error.message}). They are kept in ${aside}.`)
    return inFolder(folder, tell, script)
  }
}
