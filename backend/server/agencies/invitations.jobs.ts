import { z } from 'zod'
import { defineJob } from '../jobs/job.ts'
import { MAIL_ATTEMPTS } from '../mail/mail.jobs.ts'
import { mailInvitation } from './invitations.ts'

/** The job makes the link itself, so that none waits in the queue. */
export const mailInvitationJob = defineJob({
  name: 'agencies.mail-invitation',
  attempts: MAIL_ATTEMPTS,
  payload: z.object({ invitationId: z.string() }),
  run: ({ invitationId }, { backend }) => mailInvitation(backend, invitationId),
})
