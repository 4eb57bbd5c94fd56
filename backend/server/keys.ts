import { randomBytes } from 'node:crypto'
import { chmod, mkdir, readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { SignJWT } from 'jose'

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

/** The keys of a data folder, made at its first start and readable by its owner only. */
export async function keepKeys(dataDir: string): Promise<Keys> {
  const file = join(dataDir, 'keys.json')
  try {
    return JSON.parse(await readFile(file, 'utf8')) as Keys
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error
  }
  const keys = await makeKeys()
  await mkdir(dataDir, { recursive: true })
  await writeFile(file, `${JSON.stringify(keys, null, 2)}\n`, { mode: 0o600, flag: 'wx' })
  await chmod(file, 0o600)
  return keys
}
