import { randomBytes } from 'node:crypto'
import { z } from 'zod'
import { makeCode } from '../auth/codes.ts'
import { defineJob } from '../jobs/job.ts'
import { deliver, MAIL_ATTEMPTS } from '../mail/mail.jobs.ts'
import { renderMail } from '../mail/mail-template.ts'
import { readSecret, storeSecret } from '../vault.ts'
import { agencySender } from './agency-sender.ts'

export const APP_SECRET_LINK = 'agency-app-secret'

interface RemoteApp {
  agency_id: string
  name: string
  reference: string | null
  email: string
}

/** Gives a remote app its signing secret, and mails whoever saved the app a link that shows it once. */
export const issueAppSecretJob = defineJob({
  name: 'agencies.issue-app-secret',
  attempts: MAIL_ATTEMPTS,
  payload: z.object({ appId: z.string(), userId: z.string() }),
  async run({ appId, userId }, context) {
    const { backend } = context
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
    const { token } = await makeCode(backend.database, APP_SECRET_LINK, appId, {
      minutes: 24 * 60,
      detail: { userId },
    })
    const { origin, letterhead } = await agencySender(backend, app.agency_id)
    const mail = renderMail({
      ...letterhead,
      to: app.email,
      subject: `The signing secret of ${app.name}`,
      text: [`Every request to ${app.name} is signed. Your servers need its secret to check them.`],
      button: { label: 'Get the secret', url: `${origin}/agency/app-secret?token=${token}` },
      note: 'The link works once, for 24 hours. For a new one, save the app with its address again.',
    })
    // Sent directly: the queue would store the link. Each attempt has a new one, so it is a mail of its own.
    await deliver(context, () => backend.sendMail(mail))
  },
})
