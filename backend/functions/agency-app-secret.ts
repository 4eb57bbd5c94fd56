/*
 * Answers a mailed token with the name and signing secret of one app. The token leads to an app
 * and a user, the database confirms that this user may still manage the app, and only then is the
 * secret read from the vault.
 */
import { APP_SECRET_LINK } from '../server/agencies/apps.jobs.ts'
import { checkLink } from '../server/auth/codes.ts'
import { limit } from '../server/auth/limits.ts'
import { type EdgeFunction, HttpError } from '../server/edge-function.ts'
import { asText } from '../server/json.ts'
import { readSecret } from '../server/vault.ts'

/** Exchanges a mailed link for a remote app's signing secret, once, while its receiver may still change the app. */
const revealAppSecret: EdgeFunction = async ({ backend, body, sender }) => {
  // Comes before the token is looked at, so wrong tokens count towards the sender's limit too.
  await limit(backend, `agency app secret:${sender}`, 50)
  const link = await checkLink(backend.database, APP_SECRET_LINK, body.token)
  // The role is checked again now, not when the mail was sent, so a member who has since lost it
  // finds no row. Without a link the subject is null, which matches no app.
  const [app] = await backend.database.query<{ name: string; reference: string | null }>(
    `select x.name, x.endpoint_secret_vault_id as reference
     from agency_extensions x join agency_members m using (agency_id)
     where x.id = $1 and m.user_id::text = $2 and m.status = 'active' and m.role in ('owner', 'admin')
       and app.agency_sections(m.role, m.capabilities) ?| array['all', 'integrations']`,
    [link?.subject ?? null, asText(link?.detail.userId)],
  )
  // A bad link, a lost role and a missing secret all end in the same 404, which doesn't tell them
  // apart.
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
