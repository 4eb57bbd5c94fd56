import type { Queries } from '../database/database.ts'

/** Mails are white: the version for light backgrounds, else the primary one, else the main logo. */
export async function storeLogoForMail(database: Queries, storeId: string): Promise<string | undefined> {
  const [logo] = await database.query<{ url: string | null }>(
    `select coalesce(
       (select url from store_logo_variants where store_id = $1 and variant = 'light_bg'),
       (select url from store_logo_variants where store_id = $1 and variant = 'primary'),
       logo_url) as url
     from stores where id = $1`,
    [storeId],
  )
  return logo?.url ?? undefined
}
