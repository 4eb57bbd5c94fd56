/*
 * Times the wholesale requests of a signed-in user in a large store with customers, inventory and
 * wholesale data. What the requests refer to is fetched or created first: the variants, an empty
 * catalogue and an issued order. They are then handed to timeEach under the names to report.
 */
import { timeEach } from '../figures.ts'
import { openLargeStore } from '../open-large-store.ts'
import addCustomers from './large-store/customers.ts'
import addInventory from './large-store/inventory.ts'
import addWholesale from './large-store/wholesale.ts'

/** The variant picker, the orders page, and saving a catalogue of 20,000 items. */
export async function benchWholesale(): Promise<string[]> {
  const { backend, id: storeId, token } = await openLargeStore([addCustomers, addInventory, addWholesale])
  try {
    const { database } = backend
    const client = backend.client(token)
    const store = { p_store_id: storeId }
    const variants = await database.query<{ id: string }>('select id from product_variants')
    const { data } = await client
      .from('b2b_catalogs')
      .insert({ store_id: storeId, name: 'All' })
      .select('id')
      .single()
      .throwOnError()
    const [order] = await database.query<{ id: string }>(
      `select id from b2b_purchase_orders where status = 'issued' limit 1`,
    )
    const catalog = { ...store, p_catalog_id: data.id }
    // Sends the complete list of goods that the catalogue is to have; without an argument, that is
    // every variant in the database.
    const save = (goods = variants) =>
      client.rpc('b2b_replace_catalog_items', { ...catalog, p_variant_ids: goods.map(({ id }) => id) })
    // The entries build on each other: the catalogue is filled, opened, and saved again with the
    // same goods. The last one leaves out the first 1,000 variants, so that of 20,000 items 19,000
    // are sent.
    const requests = {
      'The picker': client.rpc('b2b_variant_options', store),
      'A search in it': client.rpc('b2b_variant_options', { ...store, p_search: 'bowl 47' }),
      'The orders': client
        .from('b2b_purchase_orders')
        .select('*, b2b_buyer_accounts(customers(name, email, address, phone))')
        .eq('store_id', storeId),
      'What an order is short of': client.rpc('b2b_order_shortages', {
        p_purchase_order_id: order?.id ?? '',
      }),
      'Saving a catalogue': save(),
      'Opening it': client.rpc('b2b_catalog_variant_ids', catalog),
      'Saving it again': save(),
      'Taking goods out of it': save(variants.slice(1000)),
    }
    return await timeEach(requests)
  } finally {
    await backend.close()
  }
}
