import * as z from 'zod'
import { defineJob } from '../jobs/job.ts'
import { sendReturnMail } from './return-mail.ts'

/** Enqueued by `offer_store_credit`, for when the page could not have the offer mailed. Tries for about a week. */
export const mailOfferJob = defineJob({
  name: 'returns.mail-offer',
  attempts: 175,
  payload: z.object({ returnId: z.string() }),
  async run({ returnId }, { backend, storeId }) {
    if (storeId) await sendReturnMail(backend, storeId, returnId, 'return_credit_offered')
  },
})
