import { readFileSync } from 'node:fs'
import type { Download } from '@playwright/test'
import { extractText } from 'unpdf'
import { connect, expect, type FreshStore, keys, openStore } from './fixtures.ts'

interface Goods {
  name: string
  price: number
  barcode?: string
  stock?: number
  /** Codes of single pieces, for goods that are sold by them. */
  units?: string[]
}

interface Shelved {
  product: string
  variant: string
}

const NOTHING: Shelved = { product: '', variant: '' }

/** Puts goods on a store's shelves; they are found by name. */
export async function shelve({ client, id }: FreshStore, goods: Goods[]): Promise<(name: string) => Shelved> {
  const shelved = new Map<string, Shelved>()
  for (const { name, price, barcode = null, stock = 10, units } of goods) {
    const { data, error } = await client.rpc('create_product_with_variants', {
      p_store_id: id,
      p_product: { name },
      p_variants: [
        {
          sku: name.toUpperCase().replaceAll(' ', '-'),
          price,
          cost_price: 1,
          barcode,
          ...(units ? { tracking_mode: 'barcode', scanned_barcodes: units } : { stock }),
        },
      ],
    })
    if (error) throw new Error(error.message)
    shelved.set(name, { product: data.product_id, variant: data.variant_ids[0] ?? '' })
  }
  return (name) => shelved.get(name) ?? NOTHING
}

/** One of the categories that a store starts with. */
export async function anyCategory({ client, id }: FreshStore): Promise<string> {
  const { data } = await client
    .from('categories')
    .select('id')
    .eq('store_id', id)
    .limit(1)
    .single()
    .throwOnError()
  return data.id
}

/** Gives a store another currency, which its settings don't offer everywhere. */
export async function changeCurrency({ id }: FreshStore, currency: string): Promise<void> {
  const service = connect(keys().service)
  await service.from('stores').update({ currency }).eq('id', id).throwOnError()
  await service.from('store_currencies').update({ currency_code: currency }).eq('store_id', id).throwOnError()
}

/** Opens a store whose till takes money in these ways. */
export async function openTill(
  payments: Record<string, string | boolean> = { cash_instore: true },
): Promise<FreshStore> {
  const store = await openStore()
  const { error } = await store.client.rpc('upsert_store_settings', {
    p_table: 'payment_settings',
    p_store_id: store.id,
    p_settings: payments,
  })
  if (error) throw new Error(error.message)
  return store
}

/** The newest sale of the store with its lines, the dearest first. */
export async function lastSale({ client, id }: FreshStore) {
  const { data, error } = await client
    .from('sales')
    .select('*, sale_items(quantity, price, items)')
    .eq('store_id', id)
    .order('created_at', { ascending: false })
    .order('price', { referencedTable: 'sale_items', ascending: false })
    .limit(1)
    .single()
  if (error) throw new Error(error.message)
  return data
}

export async function expectStock({ client }: FreshStore, { variant }: Shelved, stock: number) {
  // The page shows a new stock before it is saved.
  await expect
    .poll(async () => {
      const { data } = await client
        .from('inventory_tracking')
        .select('stock')
        .eq('variant_id', variant)
        .single()
      return data?.stock
    })
    .toBe(stock)
}

/** Takes somebody on, who may do no more than anybody in that role. */
export async function hire({ id, email: owner, password }: FreshStore, role: string) {
  const email = owner.replace('owner', role)
  const name = { cashier: 'Kip Cashier', manager: 'Mo Manager' }[role] ?? `Sam ${role}`
  const account = await connect().auth.signUp({ email, password, options: { data: { name } } })
  if (account.error) throw account.error
  await connect(keys().service)
    .from('user_stores')
    .insert({ user_id: account.data.user?.id ?? '', store_id: id, role, is_primary: true })
    .throwOnError()
  return { email, password }
}

export const hireCashier = (store: FreshStore) => hire(store, 'cashier')

/** Waits until the open page has posted the sale; by account, debits are above 0 and credits below. */
export async function expectBooks({ client }: FreshStore, saleId: string, amounts: Record<string, number>) {
  async function postedAmounts() {
    const { data } = await client
      .from('journal_entries')
      .select('journal_entry_lines(debit_amount, credit_amount, chart_of_accounts(account_code))')
      .eq('reference_id', saleId)
      .throwOnError()
    return Object.fromEntries(
      data
        .flatMap(({ journal_entry_lines }) => journal_entry_lines)
        .map((line) => [
          line.chart_of_accounts?.account_code,
          (line.debit_amount ?? 0) - (line.credit_amount ?? 0),
        ]),
    )
  }
  // The page posts every quarter of a minute.
  await expect.poll(postedAmounts, { timeout: 60_000, intervals: [500] }).toEqual(amounts)
}

/** What a receipt says, in one line. */
export async function receiptText(download: Promise<Download>): Promise<string> {
  const bytes = new Uint8Array(readFileSync(await (await download).path()))
  return (await extractText(bytes, { mergePages: true })).text.replace(/\s+/g, ' ')
}

/** Commits a cash sale of one piece as the till does; `sale` holds its total and whatever else it names. */
export async function sellForCash(
  { client, id }: FreshStore,
  { variant }: Shelved,
  price: number,
  sale: Record<string, string | number> & { total: number },
) {
  const items = [{ variant_id: variant, quantity: 1, price }]
  const paid = { checkout_key: crypto.randomUUID(), payment_method: 'cash', payment_provider: 'cash' }
  await client
    .rpc('create_pos_sale', { p_store_id: id, p_payload: { items, ...paid, ...sale } })
    .throwOnError()
}
