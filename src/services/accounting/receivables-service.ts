/*
 * Reads and writes the receivables of a store: types, items, payments and the collections
 * themselves. Functions that take a storeId await setStoreContext before their query, and the
 * order matters because the query follows under that context. The two create functions take no
 * storeId and insert the row as given, so the caller names the store in it. Query and rpc
 * responses go through unwrap with a message of their own.
 */
import { backendClient, DEFAULT_QUERY_CAP, setStoreContext } from '@/foundation/backend/backend-client'
import type { NewRow, Row, RowChanges } from '@/foundation/backend/records'
import { unwrap } from '@/foundation/backend/unwrap'
import { softDeleteRow } from '@/services/soft-deletion'

export type CollectionType = Row<'collection_types'>
export type CollectionItem = Row<'collection_items'>
export type CollectionPayment = Row<'collection_payments'>

export async function getCollectionTypes(storeId: string): Promise<CollectionType[]> {
  await setStoreContext(storeId)
  // An empty storeId leaves out the store filter, and then deleted_at, the order and the cap alone
  // shape the result.
  const types = backendClient.from('collection_types').select('*').is('deleted_at', null)
  return unwrap(
    await (storeId ? types.eq('store_id', storeId) : types).order('name').limit(DEFAULT_QUERY_CAP),
    'Error fetching collection types:',
  )
}

export async function createCollectionType(row: NewRow<'collection_types'>): Promise<CollectionType> {
  return unwrap(
    await backendClient.from('collection_types').insert(row).select('*').single(),
    'Error creating collection type:',
  )
}

export async function updateCollectionType(
  typeId: string,
  patch: RowChanges<'collection_types'>,
  storeId: string,
): Promise<CollectionType> {
  await setStoreContext(storeId)
  // The query is only built here and runs when awaited below, so the store filter can still be
  // added. single() asks for exactly one row, so an id without a match is an error.
  const type = backendClient.from('collection_types').update(patch).eq('id', typeId)
  return unwrap(
    await (storeId ? type.eq('store_id', storeId) : type).select('*').single(),
    `Error updating collection type with ID ${typeId}:`,
  )
}

export async function createCollectionPayment(
  row: NewRow<'collection_payments'>,
): Promise<CollectionPayment> {
  return unwrap(
    await backendClient.from('collection_payments').insert(row).select('*').single(),
    'Error creating collection payment:',
  )
}

/** The lines of an invoice in their order; a plain amount due has none. */
export async function getCollectionItems(collectionId: string, storeId: string): Promise<CollectionItem[]> {
  await setStoreContext(storeId)
  return unwrap(
    await backendClient
      .from('collection_items')
      .select('*')
      .eq('collection_id', collectionId)
      .eq('store_id', storeId)
      .order('sort_order')
      .order('created_at')
      .limit(DEFAULT_QUERY_CAP),
    'Error fetching collection items:',
  )
}

export async function deleteCollection(collectionId: string, storeId: string): Promise<true> {
  await setStoreContext(storeId)
  // A row that can't be deleted is reported through ok, not thrown, so it is turned into an error
  // here.
  const { ok } = await softDeleteRow('collections', collectionId, storeId)
  if (!ok) throw new Error('This collection could not be deleted — it may already have been removed.')
  return true
}

export type InvoicePayment = {
  payment_method: string
  /**
   * Must be passed even without a reference, as null.
   */
  payment_reference: string | null
  tax_amount: number
}

/** Settles an invoice with lines by recording it as a sale. */
export async function payInvoiceAsSale(storeId: string, collectionId: string, payload: InvoicePayment) {
  await setStoreContext(storeId)
  return unwrap(
    await backendClient.rpc('pay_invoice_as_sale', {
      p_store_id: storeId,
      p_collection_id: collectionId,
      p_payload: payload,
    }),
    'Error committing invoice as sale:',
  )
}
