import * as z from 'zod'
import { defineJob } from '../jobs/job.ts'
import { type ReturnMailType, sendReturnMail } from './return-mail.ts'

/** Tries for about a week. */
const mailJob = (name: string, type: ReturnMailType) =>
  defineJob({
    name,
    attempts: 175,
    payload: z.object({ returnId: z.string() }),
    async run({ returnId }, { backend, storeId }) {
      if (storeId) await sendReturnMail(backend, storeId, returnId, type)
    },
  })

/** Enqueued by `offer_store_credit`, for when the page could not have the offer mailed. */
export const mailOfferJob = mailJob('returns.mail-offer', 'return_credit_offered')

/** Enqueued when a customer accepts an offer, which no page of the store sees. */
export const mailCreditJob = mailJob('returns.mail-credit', 'return_processed')
