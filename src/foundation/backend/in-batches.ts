import type { PostgrestSingleResponse } from '@supabase/postgrest-js'
import { normalizeBackendError } from '@/foundation/backend/backend-errors'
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

/** How the backend says that it has ended a request at its deadline. Nothing of it was written. */
const TOOK_TOO_LONG = '57014'

/**
 * Writes the items in their order, one batch after another. A slow server gives new stores time for a few rows only: where a
 * batch takes too long, the work goes on with half as many at once. Any other failure ends it, unless `onFailure` takes it.
 */
export async function writeInBatches<Item>(
  items: readonly Item[],
  nextBatch: (start: number) => Item[],
  write: (batch: Item[]) => Promise<void>,
  onFailure?: (error: unknown, batch: Item[]) => void,
): Promise<void> {
  let mostAtOnce = items.length
  for (let start = 0; start < items.length; ) {
    const batch = nextBatch(start).slice(0, mostAtOnce)
    try {
      await write(batch)
    } catch (error) {
      if (batch.length > 1 && normalizeBackendError(error).code === TOOK_TOO_LONG) {
        mostAtOnce = Math.ceil(batch.length / 2)
        continue
      }
      if (!onFailure) throw error
      onFailure(error, batch)
    }
    start += batch.length
  }
}
