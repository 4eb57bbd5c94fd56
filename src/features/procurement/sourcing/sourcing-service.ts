/*
 * Reads sourcing listings, requests, quotes and escrows for a buyer's store, and sends the buyer's
 * decisions to the backend. Reads go straight to the database client and are wrapped as queries;
 * writes go through one edge function that tells them apart by an action name. Functions used as
 * mutations take the store id first and a single input second, which is why components pass only
 * that input.
 */
import { backendClient, DEFAULT_QUERY_CAP, setStoreContext } from '@/foundation/backend/backend-client'
import { invokeEdgeFunction } from '@/foundation/backend/edge-functions'
import type { Row } from '@/foundation/backend/records'
import { unwrap } from '@/foundation/backend/unwrap'
import { formatMoney } from '@/foundation/money/money'
import { NEWEST_FIRST, wholesaleQuery } from '@/services/wholesale/wholesale-scope'

/**
 * Derived from what the query returns, so a change to the backend's result type reaches the
 * components as a type error.
 */
export type SourcingListing = Awaited<ReturnType<typeof browseSourcingListings>>[number]
export type SourcingRfq = Row<'sourcing_rfqs'>
export type SourcingEscrow = Awaited<ReturnType<typeof listSourcingEscrows>>[number]

/**
 * The currency code doubles as the symbol, so amounts in different currencies can't be mistaken
 * for each other.
 */
export const sourcingAmount = (currency: string, amount: number) =>
  formatMoney(amount, { code: currency, symbol: currency })

/**
 * Shared by the request and escrow reads, so both stay limited to one store's production rows.
 */
const ofBuyer = (storeId: string) => ({ buyer_store_id: storeId, environment: 'production' })

async function browseSourcingListings() {
  return unwrap(await backendClient.rpc('sourcing_browse_listings', { p_limit: DEFAULT_QUERY_CAP }))
}

/**
 * The store context is awaited before the read starts. Sorting comes before the cap, so a store
 * with more rows than the cap loses those at the end of the order.
 */
async function listSourcingRfqs(storeId: string) {
  await setStoreContext(storeId)
  const rows = backendClient.from('sourcing_rfqs').select().match(ofBuyer(storeId))
  return unwrap(await rows.order('created_at', NEWEST_FIRST).limit(DEFAULT_QUERY_CAP))
}

/**
 * Here the store id serves only to set the context; the rows are matched by their request.
 */
async function listRfqQuotes(storeId: string, rfqId: string) {
  await setStoreContext(storeId)
  const rows = backendClient
    .from('sourcing_quotes')
    .select()
    .match({ rfq_id: rfqId, environment: 'production' })
  return unwrap(await rows.order('created_at', NEWEST_FIRST).limit(DEFAULT_QUERY_CAP))
}

async function listSourcingEscrows(storeId: string) {
  await setStoreContext(storeId)
  // Follows the escrow to its quote and on to the request, because the goods and supplier names
  // are taken from there.
  const rows = backendClient
    .from('sourcing_escrows')
    .select('*, quote:sourcing_quotes(request:sourcing_rfqs(listing_title, supplier_name))')
    .match(ofBuyer(storeId))
  return unwrap(await rows.order('created_at', NEWEST_FIRST).limit(DEFAULT_QUERY_CAP))
}

export const sourcingQuery = (storeId: string) =>
  wholesaleQuery(storeId, ['sourcing'], async () => {
    // The three reads run side by side, and one failure rejects the whole query.
    const [listings, rfqs, escrows] = await Promise.all([
      browseSourcingListings(),
      listSourcingRfqs(storeId),
      listSourcingEscrows(storeId),
    ])
    return { listings, rfqs, escrows }
  })

/**
 * Adding the request id to the key gives each request its own cache entry, next to the one for the
 * panel.
 */
export const rfqQuotesQuery = (storeId: string, rfqId: string) =>
  wholesaleQuery(storeId, ['sourcing', rfqId], () => listRfqQuotes(storeId, rfqId))

/**
 * The fields are spread last, so one named `action` or `buyer_store_id` would override the
 * arguments. The callers below use neither.
 */
const act = <Answer>(action: string, storeId: string, fields: object) =>
  invokeEdgeFunction<Answer>('sourcing-escrow', { action, buyer_store_id: storeId, ...fields })

export const submitSourcingRfq = (
  storeId: string,
  request: {
    id: string
    listing_id: string
    quantity: number
    target_price: number | null
    message: string | null
  },
) => act('submit_rfq', storeId, { ...request, buyer_contact_email: null })

export const acceptSourcingQuote = (storeId: string, quoteId: string) =>
  act('accept_quote', storeId, { quote_id: quoteId })

/** A decision that is answered is still being carried out: the payment processor hasn't confirmed it yet. */
interface Decided {
  /**
   * Missing when the step is already complete, which is how the list picks its wording.
   */
  decision?: string
}

/** Returns the processor's payment page until the money is held. */
export const paySourcingEscrow = (storeId: string, escrowId: string) =>
  act<{ checkout_url?: string }>('pay', storeId, { escrow_id: escrowId })

export const approveSourcingEscrow = (storeId: string, escrowId: string) =>
  act<Decided>('approve', storeId, { escrow_id: escrowId })

/** An order that is paid becomes `disputed`: the supplier is heard before the money goes back. */
export const cancelSourcingEscrow = (storeId: string, escrowId: string) =>
  act<Decided & { status: string }>('cancel', storeId, { escrow_id: escrowId })

export const disputeSourcingEscrow = (
  storeId: string,
  dispute: { escrow_id: string; reason: string; description?: string },
) => act('dispute', storeId, dispute)
