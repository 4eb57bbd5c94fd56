/*
 * Builds codes from the store's name and lets a single query pick the first that no row of stores
 * has. Nothing is reserved here.
 */
import { deriveStoreCode } from '../../src/foundation/store/store-code.ts'
import type { Queries } from './database/database.ts'
import { HttpError } from './edge-function.ts'

/** A code for a new store, made from its name, that no other store has. */
export async function freeStoreCode(on: Queries, storeName: string): Promise<string> {
  const first = deriveStoreCode(storeName)
  // Digits go and X fills the gap: a first code that begins with "T42" gives "TXX", so the further
  // candidates are TXX001 to TXX999.
  const prefix = first.slice(0, 3).replace(/\d/g, '').padEnd(3, 'X')
  const candidates = Array.from({ length: 999 }, (_, n) => prefix + String(n + 1).padStart(3, '0'))
  const [free] = await on.query<{ code: string }>(
    `select code from unnest($1::text[]) with ordinality as candidates (code, n)
     where not exists (select from stores where store_code = code) order by n limit 1`,
    [[first, ...candidates]],
  )
  if (!free) throw new HttpError('no_store_code', 'Please choose another store name.')
  return free.code
}
