// npm run operator ADDRESS: makes an existing account an operator of the platform.
import { existsSync } from 'node:fs'
import { lockFolder } from '../backend/server/database/lock.ts'
import { databaseFolder, openDatabase } from '../backend/server/database/open-database.ts'
import { refuseRoot } from '../backend/server/database/owner.ts'
import { appointOperator } from '../backend/server/deployment/appoint-operator.ts'
import { readSettings, type Settings, StartError } from '../backend/server/settings.ts'

/** The embedded database takes one process at a time. */
async function lockEmbedded(settings: Settings): Promise<() => Promise<void>> {
  const { dataDir } = settings
  // The folder may be closed to this user, who then can't see the database in it.
  const unlock = existsSync(dataDir) && (await lockFolder(dataDir))
  if (unlock === null) throw new StartError('Stop the program first: it has the embedded database open.')
  if (unlock && existsSync(databaseFolder(settings))) {
    refuseRoot(databaseFolder(settings))
    return unlock
  }
  throw new StartError(`${dataDir} holds no database. Set DATA_DIR or DATABASE_URL as for npm start.`)
}

async function appoint(email: string | undefined): Promise<void> {
  if (!email) throw new StartError('Name the account: npm run operator name@example.com')
  const settings = readSettings(process.env)
  const unlock = settings.databaseUrl ? undefined : await lockEmbedded(settings)
  const { database } = await openDatabase(settings, console.log)
  try {
    await database.transaction((inside) => appointOperator(inside, email))
    console.log(`${email} is now an operator, and signs in at ${settings.publicUrl}/super`)
  } finally {
    await database.close()
    await unlock?.()
  }
}

await appoint(process.argv[3]).catch((error) => {
  console.error(error instanceof StartError ? error.message : error)
  process.exitCode = 1
})
