import { z } from 'zod'
import { defineJob } from '../jobs/job.ts'
import { sendApplicantNotice } from './applicant-notices.ts'

export const sendNoticeJob = defineJob({
  name: 'agencies.send-notice',
  payload: z.object({ noticeId: z.string() }),
  run: ({ noticeId }, { backend }) => sendApplicantNotice(backend, noticeId),
})
