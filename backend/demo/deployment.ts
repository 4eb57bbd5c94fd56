import type { Queries } from '../server/database/database.ts'

/** In a marketplace the demo stores are approved sellers; in a supplier network they sell wholesale. */
export async function fitStoresToMode(inside: Queries, stores: string[]): Promise<void> {
  const [config] = await inside.query<{ mode: string }>('select mode from deployment_config')
  if (config?.mode === 'marketplace') {
    await inside.query(
      `update stores set marketplace_status = 'active', listing_status = 'approved', marketplace_joined_at = created_at
       where id = any ($1::uuid[])`,
      [stores],
    )
    // A marketplace checks out in one currency, which has to be that of its sellers.
    await inside.query(
      `update deployment_config set branding = branding || jsonb_build_object('marketplace_name', 'Baraza Market',
         'storefront_tagline', 'Good things from independent Kenyan shops',
         'currency', (select currency from stores where id = $1))`,
      [stores[0]],
    )
  }
  if (config?.mode === 'supplier') {
    await inside.query(
      `update stores set b2b_enabled = true, vendor_type = 'supplier' where id = any ($1::uuid[])`,
      [stores],
    )
  }
}
