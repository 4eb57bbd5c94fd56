import { resolveFieldOwnership } from '../../../src/services/integrations/field-ownership.ts'
import type { Backend } from '../backend.ts'
import type { Queries } from '../database/database.ts'
import type { Source } from '../feeds/source.ts'
import { handleOf } from './handle-of.ts'
import { availableOf, callSourceShop, INVENTORY_ITEM_FIELDS, type InventoryItem } from './source.ts'

const LINKS_A_TURN = 250
const GRAMS: Record<string, number> = { GRAMS: 1, KILOGRAMS: 1000, OUNCES: 28.3495, POUNDS: 453.592 }

export interface ShopifyVariant {
  id: string
  sku: string | null
  title: string
  price: string
  barcode: string | null
  selectedOptions: { name: string; value: string }[]
  inventoryItem: InventoryItem & {
    unitCost: { amount: string } | null
    measurement: { weight: { unit: string; value: number } | null }
  }
  product: {
    id: string
    handle: string
    title: string
    descriptionHtml: string
    vendor: string
    productType: string
    tags: string[]
    status: string
    featuredMedia: { preview: { image: { url: string } | null } | null } | null
  }
}

/** A page's cost stays under Shopify's limit of 1,000 points. */
const VARIANTS = `query Variants($after: String, $location: ID!) {
  shop { currencyCode }
  productVariants(first: 70, after: $after) {
    pageInfo { hasNextPage endCursor }
    nodes {
      id sku title price barcode selectedOptions { name value }
      inventoryItem { ${INVENTORY_ITEM_FIELDS} unitCost { amount } measurement { weight { unit value } } }
      product { id handle title descriptionHtml vendor productType tags status featuredMedia { preview { image { url } } } }
    }
  }
}`

interface Page {
  shop: { currencyCode: string }
  productVariants: { pageInfo: { hasNextPage: boolean; endCursor: string | null }; nodes: ShopifyVariant[] }
}

interface Level {
  sku: string
  inventory_item_id: string
  available: number
  /** Made by the sales channel, which sends no counts: 0 is no count of anybody's. */
  is_uncounted: boolean
}

const isCopy = ({ sku, product }: ShopifyVariant) => product.handle === handleOf(sku ?? '')

function recordOf(shopVariant: ShopifyVariant, currency: string) {
  const { product, inventoryItem, ...variant } = shopVariant
  const { weight } = inventoryItem.measurement
  return {
    sku: variant.sku?.trim() || `SHOPIFY-${variant.id.split('/').at(-1)}`,
    item_group_id: product.id,
    name: product.title,
    description: product.descriptionHtml,
    brand: product.vendor,
    subcategory: product.productType,
    tags: product.tags,
    image: product.featuredMedia?.preview?.image?.url,
    is_online_enabled: product.status === 'ACTIVE',
    // The price of what the sales channel made there is our own, after discounts and conversion.
    price: isCopy(shopVariant) ? undefined : variant.price,
    feed_currency: currency,
    cost_price: inventoryItem.unitCost?.amount,
    barcode: variant.barcode,
    stock: availableOf(inventoryItem),
    weight_grams: weight?.value ? Math.round(weight.value * (GRAMS[weight.unit] ?? 1)) : undefined,
    ...(variant.title !== 'Default Title' && {
      variant_name: variant.title,
      variant_attributes: Object.fromEntries(variant.selectedOptions.map(({ name, value }) => [name, value])),
    }),
  }
}

/**
 * Of the products that the sales channel made there, only the stock is news: the rest would come back as it was pushed, a
 * manufacturer's code in the place of the store's own barcode, and what was sold out as no longer on sale.
 */
async function withoutCopies(
  { database }: Backend,
  { store_id }: Source,
  records: ReturnType<typeof recordOf>[],
  copiedSkus: string[],
) {
  const originals = await database.query<{ sku: string; is_online_enabled: boolean }>(
    `select v.sku, p.is_online_enabled from product_variants v join products p on p.id = v.product_id
     where v.store_id = $1 and v.deleted_at is null and v.sku in (select jsonb_array_elements_text($2::text::jsonb))`,
    [store_id, JSON.stringify(copiedSkus)],
  )
  const bySku = new Map(originals.map((original) => [original.sku, original]))
  return records.map((record) => {
    const original = bySku.get(record.sku)
    return original ? { ...original, stock: record.stock } : record
  })
}

/** The shop's variants as feed records, and the counts of those that it tracks. */
export async function fetchShopifyCatalogue(backend: Backend, source: Source) {
  const records: ReturnType<typeof recordOf>[] = []
  const copiedSkus: string[] = []
  const levels = new Map<string, Level>()
  let after: string | null = null
  do {
    const { productVariants, shop }: Page = await callSourceShop(backend, source, VARIANTS, {
      after,
      location: source.synced_location_id,
    })
    for (const variant of productVariants.nodes) {
      const record = recordOf(variant, shop.currencyCode)
      const { sku, stock } = record
      records.push(record)
      if (isCopy(variant)) copiedSkus.push(sku)
      // Shopify doesn't count what the sales channel made until the first count comes from here.
      const available = stock ?? (isCopy(variant) ? 0 : undefined)
      if (available !== undefined && !levels.has(sku))
        levels.set(sku, {
          sku,
          inventory_item_id: variant.inventoryItem.id,
          available: Math.max(available, 0),
          is_uncounted: available === 0 && isCopy(variant),
        })
    }
    after = productVariants.pageInfo.hasNextPage ? productVariants.pageInfo.endCursor : null
  } while (after)
  return {
    records: await withoutCopies(backend, source, records, copiedSkus),
    levels: [...levels.values()],
  }
}

/** With `newSkus` it links only these, which have just been created in the same transaction. */
export async function linkStock(
  inside: Queries,
  source: Source,
  allLevels: Level[],
  newSkus?: ReadonlySet<unknown>,
): Promise<void> {
  const adopts = resolveFieldOwnership(source.field_ownership).stock === 'feed'
  const levels = newSkus ? allLevels.filter(({ sku }) => newSkus.has(sku)) : allLevels
  for (let at = 0; at < levels.length; at += LINKS_A_TURN) {
    // The counts are of no use if the shop or its location has been changed meanwhile.
    await inside.query(
      `select app.link_shopify_stock(store_id, id, $3::text::jsonb, $4) from merchant_ingestion_sources
       where id = $1 and synced_location_id = $2`,
      [source.id, source.synced_location_id, JSON.stringify(levels.slice(at, at + LINKS_A_TURN)), adopts],
    )
  }
  // A transaction that has written the store's waiting job must not wait for anybody after that.
  if (!newSkus) await inside.query('select app.enqueue_shopify_stock($1)', [source.store_id])
}
