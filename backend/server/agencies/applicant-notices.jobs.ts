/*
 * Sends an applicant notice as a job that carries just its id, so each attempt reads the current
 * row.
 */
import { z } from 'zod'
import { defineJob } from '../jobs/job.ts'
import { MAIL_ATTEMPTS } from '../mail/mail.jobs.ts'
import { sendApplicantNotice } from './applicant-notices.ts'

export const sendNoticeJob = defineJob({
  name: 'agencies.send-notice',
  attempts: MAIL_ATTEMPTS,
  payload: z.object({ noticeId: z.string() }),
  run: ({ noticeId }, { backend }) => sendApplicantNotice(backend, noticeId),
})
