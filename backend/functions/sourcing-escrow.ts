/*
 * Serves the steps of an order that a store places with a supplier, picked by the `action` in the
 * body. An operator's verdict takes a path of its own. The other actions first settle which store
 * the caller may act for, then check the body, and load the escrow for that store before changing
 * it. The money itself is moved by the functions that are called here.
 */
import { randomUUID } from 'node:crypto'
import * as z from 'zod'
import { type EdgeFunction, parseBody, storeOfCaller } from '../server/edge-function.ts'
import { requireOperator } from '../server/operator/require-operator.ts'
import { resolveOrderDispute } from '../server/operator/resolve-order-dispute.ts'
import {
  adjudicate,
  approveEscrow,
  cancelEscrow,
  disputeEscrow,
  loadEscrow,
  payEscrow,
} from '../server/wholesale/escrow.ts'
import { acceptQuote, submitRfq } from '../server/wholesale/sourcing.ts'

const text = z.string().max(5000)
const amount = z.number().min(0).max(1e12)

const buyerAction = z.discriminatedUnion('action', [
  z.object({
    action: z.literal('submit_rfq'),
    /** Sent again under its id, a request is updated. */
    id: z.guid().default(randomUUID),
    listing_id: z.guid(),
    quantity: amount.positive(),
    target_price: amount.nullable().default(null),
    message: text.nullable().default(null),
    buyer_contact_email: z.email().max(320).nullable().default(null),
  }),
  z.object({ action: z.literal('accept_quote'), quote_id: z.guid() }),
  z.object({ action: z.enum(['pay', 'approve', 'cancel']), escrow_id: z.guid() }),
  z.object({
    action: z.literal('dispute'),
    escrow_id: z.guid(),
    reason: z.enum(['not_as_described', 'not_received', 'damaged', 'wrong_quantity', 'other']),
    description: text.optional(),
  }),
])

const verdict = z.object({
  dispute_id: z.guid(),
  remedy: z.enum(['refund', 'store_credit', 'penalty', 'release_to_seller']),
  amount: amount.positive().optional(),
})

const sourcingEscrow: EdgeFunction = async (call) => {
  const { backend } = call
  // This is read from the unchecked body, because an operator is admitted by permission and not by
  // a store. The permission is checked before the verdict is parsed.
  if (call.body.action === 'adjudicate') {
    const operatorId = await requireOperator(call, 'money_movement')
    const decision = parseBody(call, verdict)
    // Disputes over ordinary orders are tried first. Only a null or undefined answer passes the
    // verdict on to the escrows.
    return (await resolveOrderDispute(call, decision)) ?? adjudicate(backend, operatorId, decision)
  }
  const storeId = await storeOfCaller(call, call.body.buyer_store_id, 'manage_sourcing')
  const body = parseBody(call, buyerAction)
  if (body.action === 'submit_rfq') return submitRfq(backend, storeId, body)
  if (body.action === 'accept_quote') return acceptQuote(backend, storeId, body.quote_id)
  const escrow = await loadEscrow(backend, storeId, body.escrow_id)
  if (body.action === 'dispute') return disputeEscrow(backend, escrow, body.reason, body.description)
  if (body.action === 'pay') return payEscrow(backend, escrow, call.request.headers.get('origin'))
  return body.action === 'approve' ? approveEscrow(backend, escrow) : cancelEscrow(backend, escrow)
}

export default sourcingEscrow
