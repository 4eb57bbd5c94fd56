/*
 * Writes a store's catalogue and its trading history straight into the tables, so that a test can
 * start with sales at chosen times. Products come first: the variants that addProduct returns
 * carry the ids, name and price that the sale, order and shipment inserts need. Each call runs a
 * single SQL statement whose steps hand their new ids to the next, so a failure leaves no
 * half-written rows.
 */
import type { TestBackend } from './backend.ts'

/**
 * The name is the product's, not the variant's, and ends up as the item name in sales and orders.
 */
export interface StockedVariant {
  id: string
  productId: string
  name: string
  price: number
}

interface VariantInput {
  name: string
  price: number
  cost: number
  stock?: number
  threshold?: number
}

/** A product in a new category of the given name. */
export async function addProduct(
  { database }: TestBackend,
  storeId: string,
  product: { name: string; category?: string; variants: VariantInput[] },
): Promise<StockedVariant[]> {
  // The wanted step gives each variant its id once, and variants, stocked and the final select all
  // use that id. The first variant becomes the default one, and a product Tea with a variant Large
  // gets the sku Tea-Large. Without a category the first insert adds no row and category_id is
  // null. A missing stock becomes 10, while an explicit 0 stays 0.
  return database.query<StockedVariant>(
    `with category as (
       insert into categories (store_id, name) select $1::uuid, $3::text where $3::text is not null returning id
     ), product as (
       insert into products (store_id, name, category_id) values ($1, $2, (select id from category)) returning id
     ), wanted as (
       select gen_random_uuid() as id, row_number() over () as n, *
       from jsonb_to_recordset($4::text::jsonb) v (name text, price numeric, cost numeric, stock int, threshold int)
     ), variants as (
       insert into product_variants (id, store_id, product_id, sku, name, price, cost_price, is_default)
       select w.id, $1, product.id, $2 || '-' || w.name, w.name, w.price, w.cost, w.n = 1 from wanted w, product
     ), stocked as (
       insert into inventory_tracking (store_id, variant_id, stock, threshold)
       select $1, id, coalesce(stock, 10), coalesce(threshold, 0) from wanted
     )
     select w.id, product.id as "productId", $2::text as name, w.price::float8 as price
     from wanted w, product order by w.n`,
    [storeId, product.name, product.category ?? null, JSON.stringify(product.variants)],
  )
}

export interface PastSale {
  at: string
  variant: StockedVariant
  quantity?: number
  method?: string
  customerId?: string
  /** Makes it an online order; paid and delivered unless told otherwise. */
  online?: { payment?: string; status?: string }
}

/** A sale or online order of one line at a chosen time. It moves no stock and posts nothing. */
export async function addPastSale({ database }: TestBackend, storeId: string, sale: PastSale): Promise<void> {
  const { at, variant, quantity = 1, method = 'cash', customerId = null, online } = sale
  // The order is that of $1 to $8 in both statements below; the online one appends $9 to $11.
  const values = [storeId, at, variant.id, variant.name, variant.price, quantity, method, customerId]
  if (!online) {
    // A price of 250 and a quantity of 3 give a total of 750, which the item takes over as its
    // subtotal, along with the sale's time.
    await database.query(
      `with sale as (
         insert into sales (store_id, created_at, total, payment_method, customer_id, accounting_status)
         values ($1, $2::text::timestamptz, $5::numeric * $6::numeric, $7, $8, 'complete') returning *)
       insert into sale_items (store_id, sale_id, created_at, inventory_id, items, price, quantity, subtotal)
       select store_id, id, created_at, $3, jsonb_build_object('name', $4::text), $5, $6, total from sale`,
      values,
    )
    return
  }
  // paid_at is the order's own time for any payment status but pending and failed, where it stays
  // null.
  await database.query(
    `with placed as (
       insert into online_orders (store_id, created_at, total_amount, payment_method, customer_id, order_number,
         payment_status, paid_at, order_status, accounting_status)
       values ($1, $2::text::timestamptz, $5::numeric * $6::numeric, $7, $8, gen_random_uuid(), $9,
         case when $9 not in ('pending', 'failed') then $2::text::timestamptz end, $10, 'complete')
       returning *)
     insert into online_order_items (store_id, order_id, variant_id, product_id, product_name, unit_price, quantity,
       total_price)
     select store_id, id, $3, $11, $4, $5, $6, total_amount from placed`,
    [...values, online.payment ?? 'paid', online.status ?? 'delivered', variant.productId],
  )
}

/** Some units that have left for a wholesale buyer just now. */
export const addPastShipment = ({ database }: TestBackend, storeId: string, { id }: StockedVariant) =>
  database.query(
    `with customer as (insert into customers (store_id, name) values ($1, 'Café') returning id),
     buyer as (insert into b2b_buyer_accounts (store_id, customer_id) select $1, id from customer returning id),
     ordered as (
       insert into b2b_purchase_orders (store_id, buyer_account_id, po_number, total) select $1, id, '1', 70 from buyer returning id)
     insert into b2b_fulfillments (store_id, purchase_order_id, line_items)
     select $1, id, jsonb_build_array(jsonb_build_object('variant_id', $2::text, 'quantity', 7)) from ordered`,
    [storeId, id],
  )
