/*
 * Takes a buyer's store from asking for a price on a listing to an order in escrow. A request is
 * stored as an open row under an id that comes with it; accepting a quote writes the escrow row,
 * settles the request's other quotes and closes the request, all in one transaction.
 */
import type { Backend } from '../backend.ts'
import { HttpError } from '../edge-function.ts'

interface QuoteRequest {
  id: string
  listing_id: string
  quantity: number
  target_price: number | null
  message: string | null
  buyer_contact_email: string | null
}

export async function submitRfq({ database }: Backend, storeId: string, request: QuoteRequest) {
  const [offer] = await database.query<{ moq: number }>('select moq from app.sourcing_offers where id = $1', [
    request.listing_id,
  ])
  if (!offer) throw new HttpError('not_found', 'This listing is no longer offered.', 404)
  if (request.quantity < offer.moq) throw new HttpError('below_moq', `Minimum order is ${offer.moq} units`)
  // A resend with the same id updates the row instead of adding a second request. Store, listing
  // and open status must match, or the update touches nothing and no id comes back.
  const [rfq] = await database.query<{ id: string }>(
    `insert into sourcing_rfqs as r
       (buyer_store_id, listing_id, quantity, target_price, message, buyer_contact_email, id, status)
     values ($1, $2, $3, $4, $5, $6, $7, 'open')
     on conflict (id) do update set quantity = excluded.quantity, target_price = excluded.target_price,
       message = excluded.message, buyer_contact_email = excluded.buyer_contact_email
     where (r.buyer_store_id, r.listing_id, r.status) = (excluded.buyer_store_id, excluded.listing_id, 'open')
     returning id`,
    [
      storeId,
      request.listing_id,
      request.quantity,
      request.target_price,
      request.message,
      request.buyer_contact_email,
      request.id,
    ],
  )
  if (!rfq) throw new HttpError('already_sent', 'This request was already sent, and is no longer open.', 409)
  return { rfq_id: rfq.id }
}

/** A request ends in one order: accepting a quote declines its other quotes. */
export function acceptQuote({ database }: Backend, storeId: string, quoteId: string) {
  return database.transaction(async (inside) => {
    // The lock makes two acceptances of quotes to one request take turns, so the second sees what
    // the first has settled.
    const [rfq] = await inside.query<{ id: string }>(
      `select id from sourcing_rfqs
       where buyer_store_id = $1 and id = (select rfq_id from sourcing_quotes where id = $2) for update`,
      [storeId, quoteId],
    )
    if (!rfq) throw new HttpError('not_found', 'Quote not found.', 404)
    // Inserts nothing unless the quote is still 'sent'. 150 units at 1.234 give 185.10, as gross
    // and as net amount.
    await inside.query(
      `insert into sourcing_escrows (buyer_store_id, quote_id, quantity, currency, gross_amount, net_amount)
       select $1, id, quantity, currency, total, total from sourcing_quotes, round(quantity * unit_price, 2) total
       where id = $2 and status = 'sent'`,
      [storeId, quoteId],
    )
    // Looked up rather than returned by the insert, so that accepting the same quote again finds
    // the escrow of the first time. A declined quote has none and is refused.
    const [escrow] = await inside.query<{ id: string }>(
      'select id from sourcing_escrows where quote_id = $1',
      [quoteId],
    )
    if (!escrow) throw new HttpError('quote_not_open', 'This quote can no longer be accepted.', 409)
    await inside.query(
      `update sourcing_quotes set status = case when id = $2 then 'accepted' else 'declined' end
       where rfq_id = $1 and status = 'sent'`,
      [rfq.id, quoteId],
    )
    await inside.query(`update sourcing_rfqs set status = 'accepted' where id = $1`, [rfq.id])
    return { escrow_id: escrow.id }
  })
}
