import { generateRequestDetails } from 'web-push'
import type { Backend } from '../backend.ts'
import { PermanentFailure } from '../jobs/job.ts'
import { guardedFetch } from '../outbound/guarded-fetch.ts'
import { vapidKeys } from './vapid-keys.ts'

/** What the service worker shows. */
export interface Push {
  title: string
  body: string
  /** A push replaces the earlier one with the same tag. */
  tag: string
  clickAction: string
}

const KEPT_FOR_SECONDS = 24 * 3600
const EXPIRED = [404, 410]

/**
 * Returns whether the push service took it. A subscription that has expired there is forgotten. A browser gets nothing once
 * its sign-in has ended, also of what was waiting then.
 */
export async function sendPush(backend: Backend, subscriptionId: string, push: Push): Promise<boolean> {
  const { database, keys, settings } = backend
  const [subscription] = await database.query<{ endpoint: string; p256dh: string; auth: string }>(
    `select endpoint, p256dh, auth from app.push_subscriptions
     where id = $1 and (session_id is null or exists (select from auth.sessions s where s.id = session_id))`,
    [subscriptionId],
  )
  if (!subscription) return false

  const { endpoint, ...browserKeys } = subscription
  const site = new URL(settings.publicUrl)
  const subject = site.protocol === 'https:' ? site.origin : `mailto:support@${site.hostname}`
  const { headers, body } = generateRequestDetails({ endpoint, keys: browserKeys }, JSON.stringify(push), {
    TTL: KEPT_FOR_SECONDS,
    vapidDetails: { subject, ...vapidKeys(keys) },
  })
  const { status, ok } = await guardedFetch(backend, endpoint, {
    method: 'POST',
    headers: Object.fromEntries(Object.entries(headers).filter(([name]) => name !== 'Content-Length')),
    body: new Uint8Array(body),
  })
  if (ok) return true
  if (EXPIRED.includes(status)) {
    await database.query('delete from app.push_subscriptions where id = $1', [subscriptionId])
    return false
  }
  const Failure = status === 429 || status >= 500 ? Error : PermanentFailure
  throw new Failure(`The push service answered ${status}`)
}
