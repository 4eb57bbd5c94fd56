/*
 * Calls the backend for an in-store return: finding the sale, listing what can still come back,
 * uploading photos, previewing gifts that are kept, and recording the return. Each backend call
 * first awaits the store context, and must keep that order. Preview and recording shape their
 * items with the same helper, so the backend gets the same field names from both.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import { unwrap } from '@/foundation/backend/unwrap'
import { uploadViaPresignedUrl } from '@/services/media/uploads'

/**
 * Of seven files chosen at once, the first five are uploaded and the other two are left out.
 */
const PHOTOS_AT_ONCE = 5

export async function findSalesToReturn(storeId: string, search: string) {
  await setStoreContext(storeId)
  return unwrap(await backendClient.rpc('find_sales_to_return', { p_store_id: storeId, p_search: search }))
}

/**
 * Taken from the result of the call, so it follows the backend's types without being kept by hand.
 */
export type SaleToReturn = Awaited<ReturnType<typeof findSalesToReturn>>['rows'][number]

export const salesToReturnQuery = (storeId: string, search: string) =>
  queryOptions({
    queryKey: [storeId, 'sales', 'to-return', search],
    // With a `staleTime` of 0 a cached result is shown but asked for again on the next mount,
    // since sales can change between two searches.
    queryFn: () => findSalesToReturn(storeId, search),
    staleTime: 0,
  })

/** The lines with units left, each at the price that was paid for one. */
export async function listReturnableSaleItems(storeId: string, saleId: string) {
  await setStoreContext(storeId)
  return unwrap(
    await backendClient.rpc('list_returnable_sale_items', { p_store_id: storeId, p_sale_id: saleId }),
    `Error fetching sale items for sale ${saleId}:`,
  )
}

export type ReturnableSaleItem = Awaited<ReturnType<typeof listReturnableSaleItems>>[number]

/**
 * Photos go up one after another, so the addresses come back in the order of the files. If one
 * fails the whole call rejects, and the addresses of those before it are not returned.
 */
export async function uploadReturnPhotos(storeId: string, files: File[]): Promise<string[]> {
  const urls: string[] = []
  for (const file of files.slice(0, PHOTOS_AT_ONCE))
    urls.push((await uploadViaPresignedUrl(file, { scope: 'returns', ownerId: storeId })).publicUrl)
  return urls
}

export interface NewReturnInput {
  idempotency_key: string
  original_sale_id: string
  return_type: string
  reason_code: string
  reason_description?: string
  notes?: string
  items: {
    original_sale_item_id: string
    quantity_returned: number
    condition: string
    media: string[]
    /** Which units come back, of a line whose codes the till scanned. */
    unit_codes?: string[]
  }[]
}

/**
 * Renames two fields and passes the rest through. The type leaves out `condition` and `media`, so
 * a preview can do without them, but those in a full return are still sent.
 */
const asItems = (items: Omit<NewReturnInput['items'][number], 'condition' | 'media'>[]) =>
  items.map(({ original_sale_item_id, quantity_returned, ...item }) => ({
    source_item_id: original_sale_item_id,
    quantity: quantity_returned,
    ...item,
  }))

type ItemsBack = Parameters<typeof asItems>[0]

/** The free units that the customer keeps although what they came with goes back, and what is taken off for them. */
export async function previewKeptGifts(storeId: string, saleId: string, items: ItemsBack) {
  await setStoreContext(storeId)
  const sought = { p_store_id: storeId, p_sale_id: saleId, p_items: asItems(items) }
  return unwrap(await backendClient.rpc('preview_kept_gifts', sought))
}

export const keptGiftsQuery = (storeId: string, saleId: string, items: ItemsBack) =>
  queryOptions({
    // Not below 'returns': once the return is recorded, its items can't be asked about again.
    queryKey: [storeId, 'kept-gifts', saleId, items],
    // The items are part of the key and compared by content: a changed quantity asks again, while
    // a new array with the same content does not.
    queryFn: () => previewKeptGifts(storeId, saleId, items),
    enabled: items.length > 0,
    staleTime: 0,
  })

/** Records an in-store return and returns its id. */
export async function createReturn(storeId: string, input: NewReturnInput): Promise<string> {
  // The error is handled here instead of by `unwrap`, because one case needs its own wording. The
  // test on the message ignores case, and any other message is passed on as it is, or replaced if
  // empty.
  await setStoreContext(storeId)
  const { data, error } = await backendClient.rpc('create_return', {
    p_store_id: storeId,
    p_channel: 'pos',
    p_sale_id: input.original_sale_id,
    p_return_type: input.return_type,
    p_reason_code: input.reason_code,
    p_reason_description: input.reason_description,
    p_notes: input.notes,
    p_idempotency_key: input.idempotency_key,
    p_items: asItems(input.items),
  })
  if (!error) return data
  console.error('create_return RPC error:', error)
  throw new Error(
    /not enabled/i.test(error.message)
      ? 'Returns automation is turned off. Enable it in Settings → General to record returns in the system.'
      : error.message || 'Failed to create return',
  )
}
