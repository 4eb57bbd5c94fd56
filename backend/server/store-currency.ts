import type { Backend } from './backend.ts'

/** Null for a store that has not chosen one. */
export async function currencyOf({ database }: Backend, storeId: string): Promise<string | null> {
  const [store] = await database.query<{ currency: string | null }>(
    `select nullif(upper(currency), '') as currency from stores where id = $1`,
    [storeId],
  )
  return store?.currency ?? null
}
