import * as z from 'zod'
import { type EdgeFunction, HttpError, parseBody } from '../server/edge-function.ts'
import { returnOfToken } from '../server/returns/offer-link.ts'

const bodySchema = z.object({ token: z.string(), answer: z.enum(['accept', 'refund']).optional() })

/** Shows an offer to the holder of its link and takes their answer. Opening the link decides nothing. */
const storeCreditOffer: EdgeFunction = async (call) => {
  const { database } = call.backend
  const { token, answer } = parseBody(call, bodySchema)
  const returnId = await returnOfToken(call.backend, token)
  if (returnId && answer) {
    await database
      .query('select app.answer_credit_offer($1, $2)', [returnId, answer === 'accept'])
      .catch((failure) => {
        // A procedure's own refusal speaks of the store's books, which are not for the customer.
        if (Object(failure).code !== 'P0001') throw failure
        throw new HttpError(
          'conflict',
          'This offer can no longer be accepted. Please contact the store.',
          409,
        )
      })
  }
  const [offer] = await database.query(
    `select s.store_name as "storeName", r.return_number as "returnNumber", r.credit_offer_status as status,
       app.money_text(s.id, r.credit_offer_amount) as amount
     from returns r join stores s on s.id = r.store_id where r.id = $1 and r.credit_offer_status is not null`,
    [returnId],
  )
  if (!offer) throw new HttpError('invalid_token', 'This link is not valid.', 404)
  return offer
}

export default storeCreditOffer
