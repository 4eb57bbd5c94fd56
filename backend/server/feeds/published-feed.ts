import { setImmediate } from 'node:timers/promises'
import type { Backend } from '../backend.ts'

const PRODUCTS_A_TURN = 2500

/** What anyone may know of a product that is on sale. Absent values are left out. */
export interface PublishedProduct {
  id: string
  name: string
  description?: string
  brand?: string
  category?: string
  subcategory?: string
  image?: string
  tags?: string[]
  variants: {
    sku: string
    name?: string
    /** The price in force online. */
    price: number
    availability: 'in_stock' | 'out_of_stock'
    gtin?: string
    mpn?: string
    condition?: string
    weight_grams?: number
    image?: string
  }[]
}

const TURN = `
  with page as materialized (
    select id, coalesce(nullif(online_name, ''), name) as name, coalesce(nullif(online_description, ''), description) as description,
      brand, category_id, subcategory_id, image, tags, online_price, online_sale_price
    from products where store_id = $1 and id > $2 and deleted_at is null and is_active and is_online_enabled
      and id not in (select product_id from app.rejected_products)
    order by id limit ${PRODUCTS_A_TURN}
  )
  select (select id from page order by id desc limit 1) as last, json_strip_nulls(json_agg(product))::text as products from (
    select p.id, p.name, p.description, p.brand, p.image, p.tags,
      (select name from categories where id = p.category_id) as category,
      (select name from subcategories where id = p.subcategory_id and deleted_at is null) as subcategory, sold.variants
    from page p, lateral (
      select json_agg(variant) as variants from (
        select v.sku, v.name, app.online_price(v.price, p.online_price, p.online_sale_price) as price,
          case when (select stock from inventory_tracking where variant_id = v.id) > 0 then 'in_stock' else 'out_of_stock' end as availability,
          v.gtin, v.mpn, v.condition, v.weight_grams, v.image
        from product_variants v where v.product_id = p.id and v.deleted_at is null and v.is_active is not false
        order by v.is_default desc nulls last, v.created_at
      ) variant where price > 0
    ) sold where sold.variants is not null
  ) product`

/** The products on sale, a batch at a time so that the till doesn't wait. */
export async function* publishedProducts(
  { database }: Backend,
  storeId: string,
): AsyncGenerator<PublishedProduct[]> {
  let after: string | null | undefined = '00000000-0000-0000-0000-000000000000'
  while (after) {
    const [turn]: { last: string | null; products: string | null }[] = await database.query(TURN, [
      storeId,
      after,
    ])
    if (turn?.products) yield JSON.parse(turn.products)
    after = turn?.last
    await setImmediate()
  }
}

const ESCAPES: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;' }

/** A list's entries are named after it: `<variants><variant>`. Characters that XML can't hold are dropped. */
export function xmlElement(name: string, value: unknown): string {
  if (value === null) return ''
  const content = Array.isArray(value)
    ? value.map((entry) => xmlElement(name.slice(0, -1), entry)).join('')
    : typeof value === 'object'
      ? Object.entries(value)
          .map(([field, entry]) => xmlElement(field, entry))
          .join('')
      : String(value).replace(/[&<>]|[^\t\n\r -\ufffd]/g, (character) => ESCAPES[character] ?? '')
  return `<${name}>${content}</${name}>`
}
