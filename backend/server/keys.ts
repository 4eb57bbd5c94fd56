import { randomBytes } from 'node:crypto'
import { existsSync } from 'node:fs'
import { readFile, rename, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { SignJWT } from 'jose'
import { StartError } from './settings.ts'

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

export async function makeKeys(): Promise<Keys> {
  const secret = randomBytes(32).toString('base64url')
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

/** The keys of a data folder, made at its first start and readable by its owner only. */
export async function keepKeys(dataDir: string): Promise<Keys> {
  const file = join(dataDir, 'keys.json')
  if (existsSync(file)) return readKeys(file)
  const keys = await makeKeys()
  // Written beside its place first: half a file would keep every later start out.
  await writeFile(`${file}.new`, `${JSON.stringify(keys, null, 2)}\n`, { mode: 0o600, flush: true })
  await rename(`${file}.new`, file)
  return keys
}
