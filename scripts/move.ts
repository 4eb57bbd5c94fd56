// npm run move: takes the rows of the embedded database over to the PostgreSQL server that DATABASE_URL names, and the
// files of the data folder to the bucket that BUCKET_URL names.
import { existsSync } from 'node:fs'
import { lockFolder } from '../backend/server/database/lock.ts'
import { moveRows } from '../backend/server/database/move.ts'
import { databaseFolder, isMoved, markMoved, openDatabase } from '../backend/server/database/open-database.ts'
import { refuseRoot } from '../backend/server/database/owner.ts'
import { markComplete } from '../backend/server/database/schema.ts'
import { readSettings, type Settings, StartError } from '../backend/server/settings.ts'
import { tryBucket } from '../backend/server/storage/bucket-store.ts'
import { moveFiles } from '../backend/server/storage/move-files.ts'

async function moveDatabase(settings: Settings): Promise<void> {
  const noDatabase = new StartError(`${settings.dataDir} holds no database to move.`)
  if (!existsSync(databaseFolder(settings))) throw noDatabase
  refuseRoot(databaseFolder(settings))
  const from = await openDatabase({ ...settings, databaseUrl: null }, console.log)
  const to = await openDatabase(settings, console.log)
  try {
    if (from.fresh) throw noDatabase
    if (!to.fresh) throw new StartError('The database at DATABASE_URL is in use already; name an empty one.')
    const rows = await moveRows(from.database, to.database)
    await markComplete(to.database)
    await markMoved(settings)
    console.log(
      `${rows} rows moved. Keep DATABASE_URL set from now on; the embedded database stays as it was.`,
    )
  } finally {
    await Promise.all([from.database.close(), to.database.close()])
  }
}

async function move(): Promise<void> {
  const settings = readSettings(process.env)
  const { databaseUrl, bucket, dataDir } = settings
  if (!databaseUrl && !bucket)
    throw new StartError(
      'Set DATABASE_URL to the server for the rows, BUCKET_URL to the bucket for the files, or both.',
    )
  if (!existsSync(dataDir)) throw new StartError(`There is no folder ${dataDir}.`)
  const unlock = await lockFolder(dataDir)
  if (!unlock) throw new StartError('Stop the program before you move its data.')
  try {
    // The files first: with the rows, the program itself goes over.
    if (bucket) {
      await tryBucket(settings)
      const files = await moveFiles(settings)
      console.log(`${files} files moved. Keep BUCKET_URL set from now on; ${dataDir} keeps its copies.`)
    }
    // A database that is on the server already may get a bucket later.
    const hasRows = existsSync(databaseFolder(settings)) && !isMoved(settings)
    if (databaseUrl && (hasRows || !bucket)) await moveDatabase(settings)
  } finally {
    await unlock()
  }
}

await move().catch((error) => {
  console.error(error instanceof StartError ? error.message : error)
  process.exitCode = 1
})
