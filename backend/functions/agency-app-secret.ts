import { APP_SECRET_LINK } from '../server/agencies/apps.jobs.ts'
import { checkLink } from '../server/auth/codes.ts'
import { limit } from '../server/auth/limits.ts'
import { type EdgeFunction, HttpError } from '../server/edge-function.ts'
import { readSecret } from '../server/vault.ts'

/** Exchanges a mailed link for a remote app's signing secret, once. */
const revealAppSecret: EdgeFunction = async ({ backend, body, sender }) => {
  await limit(backend, `agency app secret:${sender}`, 50)
  const link = await checkLink(backend.database, APP_SECRET_LINK, body.token)
  const [app] = await backend.database.query<{ name: string; reference: string | null }>(
    'select name, endpoint_secret_vault_id as reference from agency_extensions where id = $1',
    [link?.subject ?? null],
  )
  const secret = app && (await readSecret(backend, app.reference))
  if (!secret)
    throw new HttpError(
      'invalid_link',
      'This link has been used or has expired. For a new one, save the app with its address again.',
      404,
    )
  return { name: app.name, secret }
}

export default revealAppSecret
