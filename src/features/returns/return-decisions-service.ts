/*
 * Carries out what staff decide about a return, and finds products to exchange it for. Each
 * decision sets the store context, calls a database procedure with the ids of the return and the
 * store, and throws if that reports an error. Follow-ups such as the mail, the refresh of the
 * product catalog and the tax reversal come only after the procedure has succeeded. A failed mail
 * or tax reversal doesn't make the decision fail.
 */
import type { PostgrestSingleResponse } from '@supabase/postgrest-js'
import { queryOptions } from '@tanstack/react-query'
import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import { invokeEdgeFunction } from '@/foundation/backend/edge-functions'
import { searchFilter } from '@/foundation/backend/search-filter'
import { unwrap } from '@/foundation/backend/unwrap'
import { refreshProductCatalog } from '@/services/products/product-catalog'
import { wholeWordsFirst } from '@/ui/matches-search'
import { reverseReturnTax } from './reverse-return-tax'

/**
 * An exchange isn't among these, as it has its own procedure in `processExchange`.
 */
export type ProcessType = 'refund' | 'store_credit'

export interface ExchangeReplacement {
  variant_id: string
  quantity: number
  /** Of goods with unit codes, those that the customer gets. */
  scanned_barcodes?: string[]
}

/**
 * Gives the data of a procedure's answer, or throws its error under the procedure's name.
 */
function answerOf<Data>(response: PostgrestSingleResponse<Data>, procedure: string, fallback: string): Data {
  // Only an empty message is replaced, so the database's own wording wins where there is one. This
  // has to happen before `unwrap` gets the response.
  if (response.error) response.error.message ||= fallback
  return unwrap(response, `${procedure} RPC error:`)
}

/** Returns whether a mail went out: each only does while it is true. Never throws: the decision stands either way. */
async function sendReturnEmail(storeId: string, returnId: string, type: string): Promise<boolean> {
  try {
    // The mail names the return by its number, while the decisions know only its id.
    const { return_number } = unwrap(
      await backendClient.from('returns').select('return_number').eq('id', returnId).single(),
    )
    const body = { storeId, type, data: { returnNumber: return_number } }
    return (await invokeEdgeFunction<{ sent: boolean }>('email-notifications', body, { skipLog: true })).sent
  } catch {
    // Reached when the number can't be read as well as when the mail function fails; both count as
    // not sent.
    return false
  }
}

/**
 * Gives the two parameters that the procedures here share. Callers await it inside the arguments
 * of `rpc`, so the store context is set before the request is made.
 */
async function target(storeId: string, returnId: string) {
  await setStoreContext(storeId)
  return { p_return_id: returnId, p_store_id: storeId }
}

export async function approveReturn(storeId: string, returnId: string) {
  const response = await backendClient.rpc('approve_return', await target(storeId, returnId))
  answerOf(response, 'approve_return', 'Failed to approve return')
  // False means only that no mail went out; a failed approval has thrown on the line before.
  return { isNotified: await sendReturnEmail(storeId, returnId, 'return_approved') }
}

export async function approveReturnItems(storeId: string, returnId: string, itemIds: string[]) {
  const response = await backendClient.rpc('approve_return_items', {
    ...(await target(storeId, returnId)),
    p_item_ids: itemIds,
  })
  // The procedure's own answer is handed back, and unlike in `approveReturn` the caller doesn't
  // learn whether a mail went out.
  const approved = answerOf(response, 'approve_return_items', 'Failed to approve items')
  await sendReturnEmail(storeId, returnId, 'return_approved')
  return approved
}

export async function rejectReturnItem(storeId: string, returnId: string, itemId: string, reason?: string) {
  // Without a reason, `p_reason` is undefined and so drops out of the JSON that is sent.
  const response = await backendClient.rpc('reject_return_item', {
    ...(await target(storeId, returnId)),
    p_item_id: itemId,
    p_reason: reason,
  })
  answerOf(response, 'reject_return_item', 'Failed to reject item')
  await sendReturnEmail(storeId, returnId, 'return_approved')
}

export async function setReturnItemCondition(
  storeId: string,
  returnId: string,
  itemId: string,
  condition: string,
) {
  // Nobody is mailed about a condition, and the catalog isn't refreshed.
  const response = await backendClient.rpc('set_return_item_condition', {
    ...(await target(storeId, returnId)),
    p_item_id: itemId,
    p_condition: condition,
  })
  answerOf(response, 'set_return_item_condition', 'Failed to save the condition')
}

export async function offerStoreCredit(storeId: string, returnId: string, amount?: number) {
  // As with a reason for rejecting, an amount that isn't given is left out of the request.
  const response = await backendClient.rpc('offer_store_credit', {
    ...(await target(storeId, returnId)),
    p_amount: amount,
  })
  answerOf(response, 'offer_store_credit', 'Failed to offer store credit')
  return { isNotified: await sendReturnEmail(storeId, returnId, 'return_credit_offered') }
}

/** What processing the return would give back, and how. */
export async function previewReturn(storeId: string, returnId: string) {
  // Asks for the same return that `processReturn` would settle; `returnQuestion` puts the answer
  // into words for staff to confirm.
  const response = await backendClient.rpc('preview_return', await target(storeId, returnId))
  return answerOf(response, 'preview_return', 'Failed to load the return')
}

export type ReturnPreview = Awaited<ReturnType<typeof previewReturn>>

/** `amount` is what the preview came to. */
export async function processReturn(
  storeId: string,
  returnId: string,
  processType: ProcessType,
  amount?: number,
) {
  const response = await backendClient.rpc('process_return', {
    ...(await target(storeId, returnId)),
    p_process_type: processType,
    p_amount: amount,
  })
  const result = answerOf(response, 'process_return', 'Failed to process return')
  // Sellable goods can go back on sale with this, so the products loaded before are out of date.
  await refreshProductCatalog(storeId)
  const isNotified = await sendReturnEmail(storeId, returnId, 'return_processed')
  // Tax is reversed only for a posted return whose money went back, now or earlier. Store credit
  // for an order that was already refunded therefore reverses it, while plain store credit or an
  // unposted refund doesn't.
  if ((processType === 'refund' || result.was_refunded) && result.is_posted) {
    // Caught because the return is processed by now: throwing would make it look failed and invite
    // a second try.
    await reverseReturnTax(storeId, returnId).catch((error) =>
      console.error('Avalara return reversal failed (non-blocking):', error),
    )
  }
  return { ...result, isNotified }
}

export async function processExchange(
  storeId: string,
  returnId: string,
  replacements: ExchangeReplacement[],
) {
  // Copied field by field, so that nothing else the caller's objects may carry reaches the
  // procedure.
  const response = await backendClient.rpc('process_exchange', {
    ...(await target(storeId, returnId)),
    p_replacements: replacements.map(({ variant_id, quantity, scanned_barcodes }) => ({
      variant_id,
      quantity,
      scanned_barcodes,
    })),
  })
  const result = answerOf(response, 'process_exchange', 'Failed to process exchange')
  // The replacements leave the stock, so the catalog is refreshed here too.
  await refreshProductCatalog(storeId)
  return { ...result, isNotified: await sendReturnEmail(storeId, returnId, 'return_exchanged') }
}

async function findReplacements(storeId: string, search: string) {
  await setStoreContext(storeId)
  // Each word adds an `or` group, and PostgREST requires all groups to match. "shirt red" thus
  // finds rows where both words occur, each in the name, the variant name or the SKU. A search
  // without letters or digits adds no group and gives the store's first 20 by name.
  let query = backendClient
    .from('inventory_view')
    .select('variant_id, product_id, name, variant_name, has_variants, price, tracking_mode')
    .eq('store_id', storeId)
  // Of many sizes, the list shows the first only: each further word narrows it, but for the dash between the names.
  for (const word of search.split(/\s+/).filter((word) => /[\p{L}\p{N}]/u.test(word)))
    query = query.or(searchFilter(['name', 'variant_name', 'sku'], word))
  // The variant's name is joined on only where the product has variants, as in "Shirt – M". That
  // is the dash which the search skips. A missing name reads "Item", and a missing price counts as
  // 0.
  const found = unwrap(await query.order('name').limit(20)).map((row) => ({
    variant_id: row.variant_id,
    product_id: row.product_id,
    name: [row.name || 'Item', row.has_variants && row.variant_name].filter(Boolean).join(' – '),
    price: row.price ?? 0,
    hasUnitCodes: row.tracking_mode === 'barcode',
  }))
  // Ranks only the rows already fetched: a better match beyond the first 20 by name isn't brought
  // in.
  return wholeWordsFirst(found, ({ name }) => name, search)
}

export const replacementsQuery = (storeId: string, search: string) =>
  queryOptions({
    queryKey: [storeId, 'replacements', search],
    // With `staleTime` 0 a cached search counts as stale at once, so opening it again asks for
    // current prices. The store id in the key keeps the results of stores apart.
    queryFn: () => findReplacements(storeId, search),
    staleTime: 0,
  })
