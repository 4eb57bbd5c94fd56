import { z } from 'zod'
import { Continuation, defineJob } from '../jobs/job.ts'
import { deliverNoticeBatch } from './notice-delivery.ts'

/** Enqueued by `broadcast_begin_send`; goes on until no recipient is pending. */
export const deliverNoticeJob = defineJob({
  name: 'operator.deliver-notice',
  payload: z.object({ broadcastId: z.string() }),
  async run({ broadcastId }, { backend }) {
    const { pending, isDue } = await deliverNoticeBatch(backend, broadcastId)
    return pending > 0 ? new Continuation({ afterSeconds: isDue ? 0 : 60 }) : undefined
  },
})
