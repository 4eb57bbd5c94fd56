import { createCipheriv, createDecipheriv, hkdfSync, randomBytes } from 'node:crypto'
import type { Backend } from './backend.ts'

type Vault = Pick<Backend, 'database' | 'keys'>

const FORM = 'v1'
const keyOf = ({ keys }: Vault) => Buffer.from(hkdfSync('sha256', keys.secret, '', 'vault', 32))

/** A credential as the database keeps it under this name. */
export function encryptSecret(backend: Vault, name: string, secret: string): string {
  const start = randomBytes(12)
  const cipher = createCipheriv('aes-256-gcm', keyOf(backend), start).setAAD(Buffer.from(name))
  const sealed = Buffer.concat([cipher.update(secret, 'utf8'), cipher.final()])
  return [FORM, ...[start, cipher.getAuthTag(), sealed].map((part) => part.toString('base64url'))].join('.')
}

/** Keeps a credential under its name, encrypted, and returns its reference: the same one each time it is replaced. */
export async function storeSecret(backend: Vault, name: string, secret: string): Promise<string> {
  const [row] = await backend.database.query<{ id: string }>('select app.keep_secret($1, $2) as id', [
    name,
    encryptSecret(backend, name, secret),
  ])
  if (!row) throw new Error('the vault kept nothing')
  return row.id
}

/** Null where nothing is kept, or nothing that the present key opens. */
export async function readSecret(backend: Vault, reference: string | null): Promise<string | null> {
  if (!reference) return null
  const [row] = await backend.database.query<{ name: string; secret: string }>(
    'select name, secret from app.secrets where id::text = $1',
    [reference],
  )
  const [form, ...parts] = row?.secret.split('.') ?? []
  const [start, tag, sealed] = parts.map((part) => Buffer.from(part, 'base64url'))
  if (!row || form !== FORM || !start || !tag || !sealed) return null
  try {
    const opener = createDecipheriv('aes-256-gcm', keyOf(backend), start)
    opener.setAAD(Buffer.from(row.name)).setAuthTag(tag)
    return Buffer.concat([opener.update(sealed), opener.final()]).toString('utf8')
  } catch {
    return null
  }
}
