import { hkdfSync, randomBytes } from 'node:crypto'
import { existsSync } from 'node:fs'
import { readFile, rename, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { SignJWT } from 'jose'
import type { Database } from './database/database.ts'
import { type Settings, StartError } from './settings.ts'

export interface Keys {
  /** Signs every session token; base64url of 32 random bytes. */
  secret: string
  /** The public key that every client carries. */
  anon: string
  /** Opens everything; for programs on the merchant's own servers. */
  service: string
}

const BORN = 1700000000
const ENDS = 2015360000

export async function makeKeys(secret = randomBytes(32).toString('base64url')): Promise<Keys> {
  const sign = (role: string) =>
    new SignJWT({ iss: 'merovant', role, iat: BORN, exp: ENDS })
      .setProtectedHeader({ alg: 'HS256', typ: 'JWT' })
      .sign(Buffer.from(secret, 'base64url'))
  return { secret, anon: await sign('anon'), service: await sign('service_role') }
}

async function readKeys(file: string): Promise<Keys> {
  const text = await readFile(file, 'utf8')
  try {
    const { secret, anon, service } = JSON.parse(text)
    if ([secret, anon, service].every((key) => key && typeof key === 'string'))
      return { secret, anon, service }
  } catch {
    // The parser's own message would quote the keys.
  }
  throw new StartError(
    `${file} is damaged. Restore it from a backup: new keys don't open the credentials that stores have saved.`,
  )
}

const fileIn = (dataDir: string) => join(dataDir, 'keys.json')

/** The keys of a data folder, made at its first start and readable by its owner only. */
export async function keepKeys(dataDir: string): Promise<Keys> {
  const file = fileIn(dataDir)
  if (existsSync(file)) return readKeys(file)
  const keys = await makeKeys()
  // Written beside its place first: half a file would keep every later start out.
  await writeFile(`${file}.new`, `${JSON.stringify(keys, null, 2)}\n`, { mode: 0o600, flush: true })
  await rename(`${file}.new`, file)
  return keys
}

const fingerprintOf = ({ secret }: Keys) =>
  Buffer.from(hkdfSync('sha256', secret, '', 'fingerprint', 16)).toString('hex')

/**
 * The keys of this installation. All processes on one PostgreSQL server need the same: with others, sessions would count
 * in one process only, and stored credentials couldn't be read. So the database knows them by their fingerprint.
 */
export async function agreeOnKeys(
  { dataDir, databaseUrl, secretKey }: Pick<Settings, 'dataDir' | 'databaseUrl' | 'secretKey'>,
  database: Database,
  isNew: boolean,
): Promise<Keys> {
  const hasFile = existsSync(fileIn(dataDir))
  if (!databaseUrl) {
    if (!hasFile && !secretKey && !isNew)
      throw new StartError(
        `${fileIn(dataDir)} is missing, and SECRET_KEY isn't set. Restore the file from a backup: new keys don't open the credentials that stores have saved. If it is lost for good, see "Backups" in docs/running.md.`,
      )
    const ownKeys = hasFile || !secretKey ? await keepKeys(dataDir) : await makeKeys(secretKey)
    if (!secretKey || ownKeys.secret === secretKey) return ownKeys
    throw new StartError(
      `SECRET_KEY is another than the one in ${fileIn(dataDir)}, with which credentials were stored. Leave it out.`,
    )
  }
  const wrongKeys = new StartError(
    'The database at DATABASE_URL is used with other keys. Set SECRET_KEY to the "secret" in the keys.json of the process that began it.',
  )
  if (!secretKey && !hasFile && !isNew) throw wrongKeys
  const keys = secretKey ? await makeKeys(secretKey) : await keepKeys(dataDir)
  const fingerprint = fingerprintOf(keys)
  await database.query('insert into app.keys_in_use (fingerprint) values ($1) on conflict do nothing', [
    fingerprint,
  ])
  const [keysInUse] = await database.query<{ fingerprint: string }>('select fingerprint from app.keys_in_use')
  if (keysInUse?.fingerprint !== fingerprint) throw wrongKeys
  return keys
}
