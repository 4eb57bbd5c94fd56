// The whole program in one process: database, backend and client on one address.
import { existsSync } from 'node:fs'
import { access, constants, mkdir, statfs } from 'node:fs/promises'
import { lockFolder } from './database/lock.ts'
import { databaseFolder, openDatabase } from './database/open-database.ts'
import { agreeOnKeys } from './keys.ts'
import { choosePort } from './listen.ts'
import { readSettings, refuseOpenDemo, StartError } from './settings.ts'
import { keepToBucket, tryBucket } from './storage/bucket-store.ts'

/** The embedded database can't open without room for a further segment of its write-ahead log. */
const NEEDED_ROOM = 16 * 1024 * 1024

async function run(clientBuilt: Promise<void> | undefined): Promise<void> {
  const startSettings = readSettings(process.env)
  await mkdir(startSettings.dataDir, { recursive: true, mode: 0o700 })
    .then(() => access(startSettings.dataDir, constants.W_OK))
    .catch((error: Error) => {
      throw new StartError(`DATA_DIR must be a folder that this user may write to: ${error.message}`)
    })
  // The embedded database takes one process; those on a server may share their folder.
  const unlock = startSettings.databaseUrl ? async () => {} : await lockFolder(startSettings.dataDir)
  if (!unlock)
    throw new StartError(
      `The data folder ${startSettings.dataDir} is in use by another start of this program. Stop that one, or set DATA_DIR to another folder.`,
    )
  // A server's database tells only once it is open whether it is new.
  if (!startSettings.databaseUrl && !existsSync(databaseFolder(startSettings))) refuseOpenDemo(startSettings)
  // An update changes the database, and then the earlier version can't be started again if the build of this one fails.
  else await clientBuilt
  const settings = readSettings({ ...process.env, PORT: String(await choosePort(startSettings)) })
  // The rest of the program loads while the database opens.
  const serverModules = Promise.all([import('./serve.ts'), import('./mail/mail.ts')])
  const { database, fresh } = await openDatabase(settings, console.log).catch(async (error) => {
    const { bavail, bsize } = await statfs(settings.dataDir)
    if (settings.databaseUrl || bavail * bsize >= NEEDED_ROOM) throw error
    throw new StartError(
      `The disk that holds ${settings.dataDir} is full, so the database can't be opened. Make room there and start again: nothing that was saved is lost.`,
    )
  })
  try {
    const keys = await agreeOnKeys(settings, database, fresh)
    await tryBucket(settings)
    await keepToBucket(settings)
    const [{ serve }, { createMailer }] = await serverModules
    await serve({ database, settings, keys, sendMail: createMailer(settings) }, fresh, unlock, clientBuilt)
  } catch (error) {
    await database.close()
    throw error
  }
}

/** On a first start, the database is made and filled while the client is still being built. */
export function start(clientBuilt?: Promise<void>): void {
  run(clientBuilt).catch((error) => {
    console.error(error instanceof StartError ? error.message : error)
    process.exit(1)
  })
}
