import { readdir, readFile } from 'node:fs/promises'
import { extname, resolve } from 'node:path'
import { promisify } from 'node:util'
import { gzip } from 'node:zlib'
import type { Backend } from '../backend.ts'

export const BUILT_CLIENT = resolve(import.meta.dirname, '../../../dist/client')
/** What a page can't open without. */
export const SCRIPT_TYPES: Record<string, string> = { '.js': 'text/javascript', '.css': 'text/css' }

const FILES_AT_ONCE = 100

export const pack = async (file: string) => new Uint8Array(await promisify(gzip)(await readFile(file)))

/**
 * A page that was opened before an update asks the new version for scripts of the old one, and behind a load balancer also
 * the other way round. So each process leaves its own in the database.
 */
export async function shareScripts({ database }: Backend, folder = `${BUILT_CLIENT}/assets`): Promise<void> {
  // A development server has built none.
  const files = await readdir(folder).catch(() => [])
  const names = files.filter((name) => extname(name) in SCRIPT_TYPES).sort()
  // Another process may be saying the same.
  await database.query(
    `update app.client_scripts set in_use_at = app.now()
     where name in (select name from app.client_scripts where name = any($1) for update skip locked)`,
    [names],
  )
  const missingFiles = await database.query<{ name: string }>(
    `select name from unnest($1::text[]) name
     where not exists (select from app.client_scripts known where known.name = name.name) order by name`,
    [names],
  )
  for (let from = 0; from < missingFiles.length; from += FILES_AT_ONCE) {
    const batch = missingFiles.slice(from, from + FILES_AT_ONCE).map(async ({ name }) => {
      const packed = await pack(resolve(folder, name))
      return { name, packed: Buffer.from(packed).toString('base64') }
    })
    await database.query(
      `insert into app.client_scripts (name, packed, in_use_at)
       select name, decode(packed, 'base64'), app.now()
       from jsonb_to_recordset($1::text::jsonb) f (name text, packed text) order by name
       on conflict do nothing`,
      [JSON.stringify(await Promise.all(batch))],
    )
  }
}

/** A script of another version, as gzip. */
export async function sharedScript(
  { database }: Backend,
  name: string,
): Promise<Uint8Array<ArrayBuffer> | undefined> {
  const [file] = await database.query<{ packed: string }>(
    `select encode(packed, 'base64') as packed from app.client_scripts where name = $1`,
    [name],
  )
  return file && new Uint8Array(Buffer.from(file.packed, 'base64'))
}
