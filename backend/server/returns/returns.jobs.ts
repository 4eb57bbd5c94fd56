import * as z from 'zod'
import { defineJob } from '../jobs/job.ts'
import { defineSchedule } from '../jobs/schedule.ts'
import { tellMerchantDaily } from '../operator/tell-operators.ts'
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

/** The request's own mail may have been missed, and the shopper can only wait. */
export const remindOfReturnRequests = defineSchedule({
  name: 'returns.waiting-requests',
  every: 'hour',
  run: async ({ backend }) => {
    const stores = await backend.database.query<{ id: string; requests: number; numbers: string }>(
      `select s.id, count(*)::integer as requests, string_agg(r.return_number, ', ' order by r.created_at) as numbers
       from stores s join returns r on r.store_id = s.id
       where s.is_active and r.environment = 'production' and r.status = 'pending' and r.channel is distinct from 'pos'
         and r.created_at < app.now() - interval '3 days'
       group by s.id`,
    )
    for (const { id, requests, numbers } of stores)
      await tellMerchantDaily(backend, id, 'return requests', {
        subject: `Return requests that wait for your answer: ${requests}`,
        text: [`Your customers asked more than three days ago whether they may send goods back: ${numbers}.`],
        button: { label: 'Open returns', url: '/returns' },
      })
  },
})
