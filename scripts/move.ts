// npm run move: takes the rows of the embedded database over to the PostgreSQL server that DATABASE_URL names.
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { lockFolder } from '../backend/server/database/lock.ts'
import { moveRows } from '../backend/server/database/move.ts'
import { markMoved, openDatabase } from '../backend/server/database/open-database.ts'
import { markComplete } from '../backend/server/database/schema.ts'
import { readSettings, StartError } from '../backend/server/settings.ts'

async function move(): Promise<void> {
  const settings = readSettings(process.env)
  if (!settings.databaseUrl) throw new StartError('Set DATABASE_URL to the server that the rows go to.')
  const nothing = new StartError(`${settings.dataDir} holds no database to move.`)
  if (!existsSync(join(settings.dataDir, 'database'))) throw nothing
  const unlock = await lockFolder(settings.dataDir)
  if (!unlock) throw new StartError('Stop the program before you move its database.')
  const from = await openDatabase({ ...settings, databaseUrl: null }, console.log)
  const to = await openDatabase(settings, console.log)
  try {
    if (from.fresh) throw nothing
    if (!to.fresh) throw new StartError('The database at DATABASE_URL is in use already; name an empty one.')
    const rows = await moveRows(from.database, to.database)
    await markComplete(to.database)
    await markMoved(settings)
    console.log(
      `${rows} rows moved. Keep DATABASE_URL set from now on; the embedded database stays as it was.`,
    )
  } finally {
    await Promise.all([from.database.close(), to.database.close()])
    await unlock()
  }
}

await move().catch((error) => {
  console.error(error instanceof StartError ? error.message : error)
  process.exitCode = 1
})
