/*
 * Reads the products that a store sells online from the database, in order of id, and writes
 * values as XML elements. Each pass of the generator runs one query that starts after the last id
 * of the page before, so no transaction or cursor stays open in between. The JSON that the query
 * builds is parsed without a check, so its field names and the interface have to change together.
 */
import { setImmediate } from 'node:timers/promises'
import { escapeHtml } from '../../../src/foundation/text/html.ts'
import type { Backend } from '../backend.ts'
import { jsonRows } from '../database/json-rows.ts'

const PRODUCTS_A_TURN = 1000
/** Of descriptions; others wait for a turn, and need the memory of the database too. */
const BYTES_A_TURN = 4_000_000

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
    /** What a visitor pays online now, pricing rules included. */
    price: number
    /**
     * A variant without a row in inventory_tracking counts as out of stock, as its null stock
     * isn't above 0.
     */
    availability: 'in_stock' | 'out_of_stock'
    gtin?: string
    mpn?: string
    condition?: string
    weight_grams?: number
    image?: string
  }[]
}

/**
 * The page ends at the row limit or the byte limit, whichever comes first. Each row is judged by
 * the bytes before it: with descriptions of 3, 2 and 1 MB, `before` is null, 3 MB and 5 MB, so two
 * rows are read. A first row of any size gets in, or the loop would stop there.
 */
const TURN = `
  with next as (
    select id, coalesce(nullif(online_name, ''), name) as name, coalesce(nullif(online_description, ''), description) as description,
      brand, category_id, subcategory_id, image, tags
    from products where store_id = $1 and id > $2 and deleted_at is null and is_active and is_online_enabled
      and id not in (select product_id from app.rejected_products)
      and not exists (select from categories c where c.id = category_id and not c.active)
    order by id limit ${PRODUCTS_A_TURN}
  ), page as materialized (
    select * from (select *, sum(octet_length(description)) over (order by id rows between unbounded preceding and 1 preceding) as before from next) n
    where coalesce(before, 0) < ${BYTES_A_TURN}
  ), sold as (
    select v.product_id, json_agg(json_build_object('sku', v.sku, 'name', v.name, 'price', s.price,
      'availability', case when t.stock > 0 then 'in_stock' else 'out_of_stock' end,
      'gtin', v.gtin, 'mpn', v.mpn, 'condition', v.condition, 'weight_grams', v.weight_grams, 'image', v.image)
      order by v.is_default desc nulls last, v.created_at) as variants
    from app.storefront_prices($1, array(select id from page)) s
    join product_variants v on v.id = s.variant_id
    left join inventory_tracking t on t.variant_id = v.id
    where v.is_active is not false and s.price > 0
    group by v.product_id
  )
  select (select id from page order by id desc limit 1) as last, json_strip_nulls(json_agg(r))::text as products from ${jsonRows(`
    select p.id, p.name, p.description, p.brand, p.image, p.tags,
      (select name from categories where id = p.category_id) as category,
      (select name from subcategories where id = p.subcategory_id and deleted_at is null) as subcategory, sold.variants
    from page p join sold on sold.product_id = p.id order by p.id`)}`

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
    // A page may hold only products without a priced, active variant: there is nothing to yield
    // then, but `last` is still set and reading goes on.
    if (turn?.products) yield JSON.parse(turn.products)
    // Null once no product is left after this id, which ends the loop.
    after = turn?.last
    await setImmediate()
  }
}

/** A list's entries are named after it: `<variants><variant>`. Characters that XML can't hold are dropped. */
export function xmlElement(name: string, value: unknown): string {
  if (value === null) return ''
  // Entries lose the last letter of the list's name: `tags` with a and b becomes
  // `<tags><tag>a</tag><tag>b</tag></tags>`. A new list field therefore needs a name that is still
  // right without it.
  const content = Array.isArray(value)
    ? value.map((entry) => xmlElement(name.slice(0, -1), entry)).join('')
    : typeof value === 'object'
      ? Object.entries(value)
          .map(([field, entry]) => xmlElement(field, entry))
          .join('')
      : escapeHtml(String(value).replace(/[^\t\n\r -\ufffd]/g, ''))
  return `<${name}>${content}</${name}>`
}
