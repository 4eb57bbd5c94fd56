import { randomBytes } from 'node:crypto'
import { z } from 'zod'
import { defineJob } from '../jobs/job.ts'
import { MAIL_ATTEMPTS } from '../mail/mail.jobs.ts'
import { renderMail } from '../mail/mail-template.ts'
import { readSecret, storeSecret } from '../vault.ts'
import { agencySender } from './agency-sender.ts'

interface RemoteApp {
  agency_id: string
  name: string
  reference: string | null
  email: string
}

/** Gives a remote app its signing secret, and mails that to whoever saved the app. The mail is never queued. */
export const issueAppSecretJob = defineJob({
  name: 'agencies.issue-app-secret',
  attempts: MAIL_ATTEMPTS,
  payload: z.object({ appId: z.string(), userId: z.string() }),
  async run({ appId, userId }, { backend }) {
    const [app] = await backend.database.query<RemoteApp>(
      `select x.agency_id, x.name, x.endpoint_secret_vault_id as reference, u.email
       from agency_extensions x, users u where x.id = $1 and u.id = $2`,
      [appId, userId],
    )
    if (!app) return
    const secret = (await readSecret(backend, app.reference)) ?? randomBytes(32).toString('hex')
    await backend.database.query('update agency_extensions set endpoint_secret_vault_id = $2 where id = $1', [
      appId,
      await storeSecret(backend, `agency_app_signing_${appId}`, secret),
    ])
    await backend.sendMail(
      renderMail({
        ...(await agencySender(backend, app.agency_id)).letterhead,
        to: app.email,
        subject: `The signing secret of ${app.name}`,
        text: [
          `Every request to ${app.name} carries the header x-brellix-signature: t=TIME,v1=SIGNATURE. The signature is the HMAC-SHA256 of the time, a full stop and the body, under this secret:`,
          secret,
        ],
        note: 'Store it on your servers and delete this email. It is not shown anywhere else.',
      }),
    )
  },
})
