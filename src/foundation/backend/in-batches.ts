import type { PostgrestSingleResponse } from '@supabase/postgrest-js'
import { unwrap } from '@/foundation/backend/unwrap'

/** As many ids as a request's address has room for. */
const IDS_AT_ONCE = 200

/** The items in their order, as lists of at most this many. */
export function* inBatches<Item>(items: readonly Item[], size = IDS_AT_ONCE): Generator<Item[]> {
  for (let start = 0; start < items.length; start += size) yield items.slice(start, start + size)
}

/** All rows that belong to these ids or codes, read one batch after another. */
export async function readInBatches<Row>(
  ids: readonly string[],
  read: (batch: string[]) => PromiseLike<PostgrestSingleResponse<Row[]>>,
  logAs?: string,
): Promise<Row[]> {
  const rows: Row[] = []
  for (const batch of inBatches(ids)) for (const row of unwrap(await read(batch), logAs)) rows.push(row)
  return rows
}
