/*
 * Asks the platform for the tax of a sale or a refund and turns its answer into the till's own
 * form. Both exported requests go through `ask`, which checks the input, sets the store context,
 * takes the session's token and posts the lines. Whatever goes wrong on the way ends as null, so
 * callers have one case to handle instead of errors. The two helpers build the address and lines
 * that a request carries.
 */
import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import type { Json } from '@/foundation/backend/database'
import { fetchFromServer } from '@/foundation/runtime/server-silence'
import { settings } from '@/foundation/runtime/settings'
import { type CartItem, lineAmount } from '@/services/checkout/cart'
import type { AutomaticTax } from '@/services/checkout/totals'

/** Longer than the backend waits for the service: after this nobody answers. */
const ANSWER_TIMEOUT_MS = 15_000

export interface TaxAddress {
  line1?: string | null
  city?: string | null
  country?: string | null
}

export interface TaxLine {
  quantity: number
  /**
   * The rounded total of the line, not the unit price: 3 at 2.50 gives 7.50.
   */
  amount: number
  item_code: string
  category_name?: string | null
  description?: string | null
}

interface TaxRequest {
  storeId: string
  currency?: string
  shipTo: TaxAddress
  lines: TaxLine[]
  customerCode?: string
  docCode?: string
}

export function buildTaxShipTo(address: string | null | undefined, country: string | null): TaxAddress {
  // A blank or whitespace-only address is left out altogether, and the country then stands alone.
  const line1 = address?.trim()
  return line1 ? { line1, country } : { country }
}

export function toTaxLines(cart: CartItem[]): TaxLine[] {
  return cart.map((line) => ({
    quantity: line.quantity,
    amount: lineAmount(line),
    item_code: line.id,
    category_name: line.category_name,
    description: line.name,
  }))
}

interface TaxAnswer {
  tax_source?: string
  tax_amount?: unknown
  breakdown?: Json
}

async function ask(
  path: string,
  request: TaxRequest,
  more: object,
  isStrict = true,
): Promise<AutomaticTax | null> {
  const { storeId, shipTo, lines } = request
  // A country is the least that an address must have. Without it, a store or any lines, nothing is
  // sent.
  if (!storeId || !shipTo.country || !lines.length) return null
  try {
    await setStoreContext(storeId)
    const token = (await backendClient.auth.getSession()).data.session?.access_token
    if (!token) return null
    const response = await fetchFromServer(`${settings.platformApiUrl}${path}`, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json', 'x-auth-token': token, 'x-store-id': storeId },
      body: JSON.stringify({
        store_id: storeId,
        currency: request.currency,
        ship_to: shipTo,
        lines,
        customer_code: request.customerCode,
        doc_code: request.docCode,
        ...more,
      }),
      signal: AbortSignal.timeout(ANSWER_TIMEOUT_MS),
    })
    const answer: TaxAnswer | null = response.ok ? await response.json() : null
    // Only these two sources count as an automatic answer. A failed response was already turned
    // into null above and leaves here too.
    if (answer?.tax_source !== 'avalara' && answer?.tax_source !== 'extension') return null
    // A quote must carry a real number. A refund is not strict, so a missing amount passes and
    // becomes 0 below.
    if (isStrict && typeof answer.tax_amount !== 'number') return null
    return {
      tax_amount: Number(answer.tax_amount) || 0,
      breakdown: answer.breakdown ?? null,
      tax_source: 'automatic',
    }
  } catch {
    // Also reached when the timeout aborts the request or the body is not valid JSON.
    return null
  }
}

/** Asks the automatic tax service for the tax of a sale. Null where it gives none; never throws. */
export function quoteAutomaticTax(request: TaxRequest & { mode?: string }): Promise<AutomaticTax | null> {
  return ask('/v1/tax/resolve', request, { mode: request.mode ?? 'quote' })
}

/** The same for goods that come back, under the document of their sale. */
export function refundAutomaticTax(
  request: TaxRequest & { originalDocCode?: string },
): Promise<AutomaticTax | null> {
  return ask('/v1/tax/refund', request, { original_doc_code: request.originalDocCode }, false)
}
