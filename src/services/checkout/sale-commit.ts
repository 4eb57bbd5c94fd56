import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import { unwrap } from '@/foundation/backend/unwrap'
import type { CartItem } from '@/services/checkout/cart'
import { buildPosSalePayload, type PosPaymentDetails, type SaleActor } from '@/services/checkout/sale-payload'

/** On a connection that hangs, the cashier may try again: a sale is never recorded twice. */
const ANSWER_TIMEOUT_MS = 20_000

export interface CommittedSale {
  saleId: string
  journalEntryId: string | null
  actualPaymentMethod: string
  /** The codes of its units by variant, those that were paid for first. */
  unitCodes: Record<string, string[]>
}

/** Commits the sale atomically. Idempotent: a retry with the same checkout key returns the first sale. */
export async function createPosSale(
  storeId: string,
  cart: CartItem[],
  method: string,
  details: PosPaymentDetails,
  customerId: string | null,
  actor: SaleActor,
): Promise<CommittedSale> {
  await setStoreContext(storeId)
  const payload = buildPosSalePayload(cart, method, details, customerId, actor)
  const data = unwrap(
    await backendClient
      .rpc('create_pos_sale', { p_store_id: storeId, p_payload: payload })
      .abortSignal(AbortSignal.timeout(ANSWER_TIMEOUT_MS)),
  )
  return {
    saleId: data.sale_id,
    journalEntryId: data.journal_entry_id,
    actualPaymentMethod: payload.payment_method,
    unitCodes: data.unit_codes,
  }
}
