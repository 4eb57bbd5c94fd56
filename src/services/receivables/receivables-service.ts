import { queryOptions } from '@tanstack/react-query'
import { backendClient, DEFAULT_QUERY_CAP, setStoreContext } from '@/foundation/backend/backend-client'
import type { PageRequest } from '@/foundation/backend/page-request'
import type { Row } from '@/foundation/backend/records'
import { searchFilter } from '@/foundation/backend/search-filter'
import { type Page, unwrap, unwrapPage } from '@/foundation/backend/unwrap'
import { findOldestUnits } from '@/services/products/barcode-units'
import { softDeleteRow } from '@/services/soft-deletion'

/** A receivable with its customer and type, and its status as of today. */
export type Collection = Row<'collection_list'>
export type CollectionItem = Row<'collection_items'>
export type CollectionPayment = Row<'collection_payments'>

export interface CollectionFilters {
  search: string
  /** 'all' or one status. */
  status: string
}

const SEARCHED = ['customer_name', 'description', 'reference_number']

export async function getCollections(
  storeId: string,
  { filters, from, to }: PageRequest<CollectionFilters>,
): Promise<Page<Collection>> {
  await setStoreContext(storeId)
  let rows = backendClient.from('collection_list').select('*', { count: 'exact' }).eq('store_id', storeId)
  if (filters.status !== 'all') rows = rows.eq('status', filters.status)
  if (filters.search.trim()) rows = rows.or(searchFilter(SEARCHED, filters.search))
  return unwrapPage(await rows.order('due_date').order('id').range(from, to), 'Error fetching collections:')
}

export const collectionsQuery = (storeId: string, request: PageRequest<CollectionFilters>) =>
  queryOptions({
    queryKey: [storeId, 'collections', 'page', request],
    staleTime: 0,
    queryFn: () => getCollections(storeId, request),
  })

export async function getCollectionById(collectionId: string, storeId: string): Promise<Collection> {
  await setStoreContext(storeId)
  return unwrap(
    await backendClient
      .from('collection_list')
      .select('*')
      .match({ id: collectionId, store_id: storeId })
      .single(),
    `Error fetching collection with ID ${collectionId}:`,
  )
}

export async function getCollectionSummary(storeId: string) {
  await setStoreContext(storeId)
  return unwrap(await backendClient.rpc('collection_summary', { p_store_id: storeId }))
}

export type CollectionSummary = Awaited<ReturnType<typeof getCollectionSummary>>

export const collectionSummaryQuery = (storeId: string) =>
  queryOptions({
    queryKey: [storeId, 'collections', 'summary'],
    staleTime: 0,
    queryFn: () => getCollectionSummary(storeId),
  })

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

/** An invoice's goods whose units have codes of their own by now, with those that have been in stock for the longest. */
export async function getInvoicedUnits(storeId: string, collectionId: string) {
  const goods = new Map<string, { name: string; quantity: number }>()
  const items = await getCollectionItems(collectionId, storeId)
  const variants = unwrap(
    await backendClient
      .from('product_variants')
      .select('id')
      .in(
        'id',
        items.flatMap(({ variant_id }) => variant_id ?? []),
      )
      .match({ store_id: storeId, tracking_mode: 'barcode' }),
  )
  const codedVariants = new Set(variants.map(({ id }) => id))
  for (const item of items) {
    if (!item.variant_id || !codedVariants.has(item.variant_id)) continue
    const quantity = (goods.get(item.variant_id)?.quantity ?? 0) + item.quantity
    goods.set(item.variant_id, { name: item.description, quantity })
  }
  const lines = await Promise.all(
    Array.from(goods, async ([variantId, line]) => ({
      ...line,
      variantId,
      oldest: await findOldestUnits(storeId, variantId, line.quantity),
    })),
  )
  // They may be counted by now, or none is left.
  return lines.filter(({ oldest }) => oldest.length > 0)
}

/** The receivable as it is stored now, with its lines. */
export async function getCollectionWithItems(storeId: string, collectionId: string) {
  const [collection, items] = await Promise.all([
    getCollectionById(collectionId, storeId),
    getCollectionItems(collectionId, storeId),
  ])
  return { ...collection, line_items: items }
}

export type CollectionWithItems = Awaited<ReturnType<typeof getCollectionWithItems>>

export async function getLatestPayment(
  storeId: string,
  collectionId: string,
): Promise<CollectionPayment | null> {
  await setStoreContext(storeId)
  return unwrap(
    await backendClient
      .from('collection_payments')
      .select('*')
      .match({ collection_id: collectionId, store_id: storeId })
      .order('payment_date', { ascending: false })
      .order('created_at', { ascending: false })
      .limit(1)
      .maybeSingle(),
  )
}

export type CollectionDraft = Pick<Collection, 'id' | 'customer_id' | 'due_date'> &
  Partial<
    Pick<
      Collection,
      | 'collection_type_id'
      | 'reference_number'
      | 'issue_date'
      | 'description'
      | 'notes'
      | 'amount'
      | 'tax_rate'
    >
  > & {
    items: (Pick<CollectionItem, 'is_product' | 'description' | 'quantity' | 'unit_price'> &
      Partial<Pick<CollectionItem, 'variant_id' | 'image_url'>>)[]
  }

/** Adds a receivable, or edits the fields and lines that are given. A new one without a reference takes the next number. */
export async function saveCollection(
  storeId: string,
  { id, items, ...values }: CollectionDraft | (Partial<CollectionDraft> & { id: string }),
): Promise<void> {
  await setStoreContext(storeId)
  unwrap(
    await backendClient.rpc('save_collection', {
      p_store_id: storeId,
      p_collection_id: id,
      p_values: values,
      p_items: items ?? null,
    }),
    'Error saving collection:',
  )
}

/** `id` is the idempotency key: make it when the form opens. */
export type PaymentDraft = Pick<
  CollectionPayment,
  'id' | 'collection_id' | 'amount' | 'payment_date' | 'payment_method'
> &
  Partial<Pick<CollectionPayment, 'transaction_reference' | 'notes'>> & {
    /** Those that the customer gets of goods with unit codes, by variant; else the oldest leave the stock. */
    unit_codes?: Record<string, string[]>
  }

/**
 * An invoice with lines is paid in full, as a sale. `seenPaid` is what the form showed as paid: it is refused if somebody
 * else has recorded a payment since.
 */
export async function recordCollectionPayment(
  storeId: string,
  { seenPaid, ...payment }: PaymentDraft & { seenPaid?: number },
): Promise<void> {
  await setStoreContext(storeId)
  unwrap(
    await backendClient.rpc('record_collection_payment', {
      p_store_id: storeId,
      p_collection_id: payment.collection_id,
      p_payment: payment,
      p_paid: seenPaid,
    }),
    'Error recording payment:',
  )
}

export async function writeOffCollection(collectionId: string, storeId: string): Promise<void> {
  await setStoreContext(storeId)
  unwrap(
    await backendClient.rpc('write_off_collection', { p_store_id: storeId, p_collection_id: collectionId }),
  )
}

/** The backend reverses what is unpaid of it in the same transaction. */
export async function deleteCollection(collectionId: string, storeId: string): Promise<true> {
  await setStoreContext(storeId)
  const { ok } = await softDeleteRow('collections', collectionId, storeId)
  if (!ok) throw new Error('This collection could not be deleted — it may already have been removed.')
  return true
}
