/*
 * Gathers the facts by which the rules judge an ad account. The ads come first, since the page
 * keys found in them select the products; store figures, product data, configuration and campaigns
 * follow. It changes nothing, and a failure at any step rejects the whole review, so no rule works
 * from half the facts.
 */
import type { AdAccount } from './ad-account.ts'
import type { AdvertisedProduct, Review } from './guardrails.ts'
import { readAutonomous } from './rules.ts'

export async function reviewOf(account: AdAccount): Promise<Review> {
  const { backend, storeId, provider } = account
  const accountAds = await account.ads()
  // A page key may be a full product id or the first eight characters of a variant id. Both are
  // tried for each variant, and distinct folds the product id that several variants repeat.
  const pages = await backend.database.query<{ key: string; product_id: string }>(
    `select distinct key, v.product_id from product_variants v, unnest(array[v.product_id::text, left(v.id::text, 8)]) key
     where v.store_id = $1 and key = any (string_to_array($2, ','))`,
    [storeId, accountAds.flatMap(({ pageKeys }) => pageKeys).join()],
  )
  // An ad whose keys match nothing stays in the review with no products.
  const ads = accountAds.map((ad) => ({
    ...ad,
    productIds: pages.filter(({ key }) => ad.pageKeys.includes(key)).map((page) => page.product_id),
  }))
  // Cost 60 on revenue 80 gives a margin of 25; without revenue it is null. daysLeft includes
  // today, so it is 1 on 30 April.
  const [facts] = await backend.database.query<Pick<Review, 'storeMarginPct' | 'daysLeft' | 'isNewAccount'>>(
    `select account_chosen_at > app.now() - interval '30 days' as "isNewAccount",
       (date_trunc('month', app.now()) + interval '1 month')::date - app.now()::date as "daysLeft",
       (select (100 - 100 * sum(cost) / nullif(sum(revenue), 0))::float8 from (
          select total_cogs as cost, total + coalesce(gift_card_amount, 0) - coalesce(tax_amount, 0) as revenue
          from sales where store_id = $1 and created_at > app.now() - interval '30 days'
          union all
          select t.cost, t.total + t.gift_card - t.tax
          from app.counted_sales($1, app.now() - interval '30 days', null, 'online') o, app.takings($1, true, o.id) t) sold
       ) as "storeMarginPct"
     from ${provider}_ads_settings where store_id = $1`,
    [storeId],
  )
  if (!facts) throw new Error('the ad account has no settings')
  const products = await backend.database.query<AdvertisedProduct>(
    // While the store is closed to shoppers, nothing that its ads lead to can be bought.
    `select id, name, price, margin_pct, case when exists (select from app.selling_stores where id = $1) then stock else 0 end as stock
     from app.ads_products($1, string_to_array($2, ',')::uuid[])`,
    [storeId, ads.flatMap(({ productIds }) => productIds).join()],
  )
  const config = await readAutonomous(account, provider)
  return { ...facts, ads, products, config, campaigns: await account.campaigns() }
}
