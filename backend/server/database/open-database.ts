import { existsSync } from 'node:fs'
import { access, constants, cp, readdir, readFile, rename, rm, writeFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { type Settings, StartError } from '../settings.ts'
import type { Database } from './database.ts'
import { openEmbedded } from './embedded.ts'
import { vacuumChangedTables } from './housekeeping.ts'
import { isCollision } from './in-place.ts'
import { userName } from './owner.ts'
import { openOnceUp } from './remote.ts'
import { hasRoom, isDiskFull, LEAST_ROOM } from './room.ts'
import { ensureSchema, NewerSchema, RowsDontFit, schemaScript } from './schema.ts'
import { oneAtATime } from './updates.ts'

/** The usual 128 MB are laid out at every start, which takes a second and speeds up nothing here. */
export const MEMORY = ['shared_buffers=32MB', 'max_wal_size=128MB']
/** A commit is on the disk before it is answered, so that a power cut loses no sale. */
const IN_USE = [...MEMORY, 'fsync=on', 'wal_sync_method=fsync']

export const databaseFolder = ({ dataDir }: Pick<Settings, 'dataDir'>) => join(dataDir, 'database')

/** Gets the messages for the console. */
type Tell = (line: string) => void

interface Opened {
  database: Database
  /** New and without a row: the demo shop belongs in it. */
  fresh: boolean
}

/** Opens the configured database and migrates it to the current schema. */
export async function openDatabase(settings: Settings, tell: Tell, script = schemaScript()): Promise<Opened> {
  const { database, fresh, keptSchema } = await (settings.databaseUrl
    ? onServer(settings.databaseUrl, tell, script)
    : refuseMoved(settings).then(() => inFolder(databaseFolder(settings), tell, script)))
  if (keptSchema)
    tell(`Rows that found no place in the new tables are kept in the database's schema ${keptSchema}.`)
  return { database, fresh }
}

/** For the person who starts the program: what is wrong, that nothing is lost, and the way back. */
function explain(error: unknown, database: string): unknown {
  if (error instanceof NewerSchema)
    return new StartError(
      `${database} has been updated by a newer version of this program. Start that one, or restore a backup from before the update.`,
    )
  if (error instanceof RowsDontFit) return new StartError(`${database} was left as it is. ${error.message}`)
  if (isDiskFull(error))
    return new StartError(
      `The disk is full. ${database} was left as it is. An update that copies all rows takes as much room again as the database has, and in DATA_DIR twice as much: make room, and start again.`,
    )
  if (isCollision(error))
    return new StartError(
      `${database} was left as it is: something else keeps its tables locked, such as a backup. Start again once that has ended.`,
    )
  return error
}

/** The same error, or that of a full disk if that must be the cause. */
async function causeOf(error: unknown, folder: string): Promise<unknown> {
  return error instanceof Error && !('code' in error) && !(await hasRoom(folder))
    ? Object.assign(new Error(error.message, { cause: error }), { code: 'ENOSPC' })
    : error
}

async function onServer(url: string, tell: Tell, script: string) {
  const database = await openOnceUp(url, (reason) =>
    tell(`Waiting for the server at DATABASE_URL: ${reason}`),
  ).catch((error: Error) => {
    throw new StartError(`The server at DATABASE_URL can't be reached: ${error.message}`)
  })
  try {
    const beforeCopying = async (reason: string) => {
      tell(`All rows are copied for this update, since ${reason} …`)
      return database
    }
    const outcome = await oneAtATime(database, () => ensureSchema(database, script, { beforeCopying }))
    return { database, ...outcome }
  } catch (error) {
    await database.close()
    if (Object(error).code === '42501')
      throw new StartError(`DATABASE_URL must name a superuser: ${Object(error).message}`)
    throw explain(error, 'The database at DATABASE_URL')
  }
}

/** Left in the data folder once its rows have gone to a server. */
const movedMark = (settings: Pick<Settings, 'dataDir'>) => join(settings.dataDir, 'database-moved.txt')

/** From now on the embedded database is refused: sales that went into it would be missing on the server. */
export async function markMoved(settings: Pick<Settings, 'dataDir' | 'databaseUrl'>): Promise<void> {
  const { host, pathname } = new URL(settings.databaseUrl ?? '')
  await writeFile(movedMark(settings), `${host}${pathname}\n`)
}

export const isMoved = (settings: Pick<Settings, 'dataDir'>) => existsSync(movedMark(settings))

async function refuseMoved(settings: Settings): Promise<void> {
  const mark = movedMark(settings)
  const place = await readFile(mark, 'utf8').catch(() => null)
  if (place !== null)
    throw new StartError(
      `The rows of this database were moved to the server ${place.trim()}: set DATABASE_URL to it. To use the old database after all, delete ${mark}.`,
    )
}

/** For the copy of the folder, and for that of the rows within it. */
async function checkRoom(database: Database, folder: string): Promise<void> {
  const [size] = await database.query<{ bytes: number }>(
    'select pg_database_size(current_database()) as bytes',
  )
  if (!(await hasRoom(folder, 2 * (size?.bytes ?? 0) + LEAST_ROOM)))
    throw Object.assign(new Error('There is no room for an update'), { code: 'ENOSPC' })
}

/** Copies the folder whole or not at all. */
async function copyFolder(folder: string, copy: string): Promise<void> {
  const unfinishedCopy = `${copy}.new`
  try {
    await rm(unfinishedCopy, { recursive: true, force: true })
    await cp(folder, unfinishedCopy, { recursive: true })
    await rename(unfinishedCopy, copy)
  } catch (error) {
    await rm(unfinishedCopy, { recursive: true, force: true })
    throw error
  }
}

/** The first file that this user may not change, or null. */
async function closedFile(folder: string): Promise<string | null> {
  try {
    for (const name of ['', ...(await readdir(folder, { recursive: true }))])
      await access(join(folder, name), constants.R_OK | constants.W_OK)
  } catch (error) {
    if (Object(error).code === 'EACCES') return Object(error).path
  }
  return null
}

/** A database that was begun earlier. Where its files aren't whole, PostgreSQL would begin a new one over them. */
async function openWhole(folder: string): Promise<Database> {
  let reason = 'PG_VERSION is missing'
  try {
    if (existsSync(join(folder, 'PG_VERSION'))) return await openEmbedded(folder, IN_USE)
  } catch (error) {
    if (isDiskFull(error)) throw error
    reason = Object(error).message || `${error}`
  }
  const file = await closedFile(folder)
  if (file)
    throw new StartError(
      `The database in ${folder} can't be opened, since the user ${userName()} may not change all of its files, such as ${file}. Give them back with "chown -R ${userName()} ${dirname(folder)}", and start again.`,
    )
  // Memory may have been short for a moment, and a backup lacks what was saved since.
  throw new StartError(
    `The database in ${folder} can't be opened. Start again first. If that doesn't help, files are missing or damaged, as in a copy that was broken off: restore a backup that is whole. The error was: ${reason}`,
  )
}

async function inFolder(folder: string, tell: Tell, script: string) {
  if (!existsSync(folder)) {
    // A folder that was broken off while being made must not be taken for a database.
    const unfinishedFolder = `${folder}.new`
    await rm(unfinishedFolder, { recursive: true, force: true })
    await (await openEmbedded(unfinishedFolder, MEMORY)).close()
    await rename(unfinishedFolder, folder)
  }
  let database: Database | undefined = await openWhole(folder)
  const copy = `${folder}.before-update`
  let hasCopy = false
  const beforeCopying = async (reason: string) => {
    tell(`All rows are copied for this update, since ${reason} …`)
    await rm(copy, { recursive: true, force: true })
    if (database) await checkRoom(database, folder)
    await database?.close()
    database = undefined
    await copyFolder(folder, copy)
    hasCopy = true
    database = await openEmbedded(folder, IN_USE)
    return database
  }
  try {
    const outcome = await ensureSchema(database, script, { beforeCopying })
    await vacuumChangedTables(database)
    if (hasCopy) tell(`The database was brought up to date; its state before that is kept in ${copy}.`)
    return { database, ...outcome }
  } catch (error) {
    const cause = error instanceof RowsDontFit ? error : await causeOf(error, folder)
    await database?.close().catch(() => {})
    if (hasCopy) await rm(copy, { recursive: true, force: true })
    throw explain(cause, `The database in ${folder}`)
  }
}
