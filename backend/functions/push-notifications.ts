/*
 * Keeps the list of browsers that receive a person's pushes, and sends test pushes to them. Each
 * query that changes or reads subscriptions uses the signed-in user's id, never one from the body.
 * Removing and resuming need only the sign-in, whereas subscribing and testing also need a store
 * that the caller may use. Rows are tied to the session, which is why a browser has to resume
 * after a new sign-in.
 */
import { z } from 'zod'
import { limit } from '../server/auth/limits.ts'
import { type EdgeFunction, parseBody, requireUserId, storeOfCaller } from '../server/edge-function.ts'
import { sendPush } from '../server/notifications/send-push.ts'
import { checkAddress } from '../server/outbound/guarded-fetch.ts'

const BROWSERS_PER_PERSON = 20
const TESTS_IN_TEN_MINUTES = 20

const endpoint = z.string().max(2000)
/**
 * Measures the decoded bytes, not the text: 16 bytes are 22 base64url characters without padding.
 * Node does not throw on stray characters when decoding, so the length is what refuses broken
 * keys.
 */
const key = (bytes: number) => z.string().refine((text) => Buffer.from(text, 'base64url').length === bytes)

const subscribeSchema = z.object({
  subscription: z.object({ endpoint, keys: z.object({ p256dh: key(65), auth: key(16) }) }),
  userAgent: z.string().optional(),
})
const endpointSchema = z.object({ subscription: z.object({ endpoint }) })
const testSchema = z.object({ data: z.object({ title: z.string().max(200), body: z.string().max(500) }) })

/** Records, resumes, removes or tries out the caller's own subscriptions, whichever user the body names. */
const pushNotifications: EdgeFunction = async (call) => {
  const { backend } = call
  const { database } = backend
  const userId = requireUserId(call)

  if (call.body.action === 'unsubscribe') {
    const { subscription } = parseBody(call, endpointSchema)
    // An endpoint that is unknown or belongs to someone else matches no row, and the answer is
    // still a success.
    await database.query('delete from app.push_subscriptions where user_id = $1 and endpoint = $2', [
      userId,
      subscription.endpoint,
    ])
    return { success: true }
  }

  // The same browser after a new sign-in; another person's pushes stay away from it.
  if (call.body.action === 'resume') {
    const { subscription } = parseBody(call, endpointSchema)
    // `created_at` stays as it was, so resuming does not protect a browser from being dropped as
    // one of the oldest.
    await database.query(
      'update app.push_subscriptions set session_id = $3 where user_id = $1 and endpoint = $2',
      [userId, subscription.endpoint, call.caller.sessionId],
    )
    return { success: true }
  }

  await storeOfCaller(call, call.body.storeId)
  if (call.body.action === 'subscribe') {
    const { subscription, userAgent } = parseBody(call, subscribeSchema)
    // The return value is not used, so a refusal has to arrive as an exception, before the address
    // is stored.
    checkAddress(backend, subscription.endpoint)
    // An endpoint has one row at most, so a browser used by a second person moves to that person.
    // The renewed `created_at` makes it the newest for the clean-up below.
    await database.query(
      `insert into app.push_subscriptions (user_id, endpoint, p256dh, auth, user_agent, session_id)
       values ($1, $2, $3, $4, left($5, 500), $6)
       on conflict (endpoint) do update set user_id = $1, p256dh = $3, auth = $4, session_id = $6, created_at = now()`,
      [
        userId,
        subscription.endpoint,
        subscription.keys.p256dh,
        subscription.keys.auth,
        userAgent ?? null,
        call.caller.sessionId,
      ],
    )
    // Skips the 20 newest rows and deletes the rest, so a 21st browser pushes out the oldest. It
    // has to follow the insert, or the new row would not be counted.
    await database.query(
      `delete from app.push_subscriptions where id in (
         select id from app.push_subscriptions where user_id = $1 order by created_at desc offset $2)`,
      [userId, BROWSERS_PER_PERSON],
    )
    return { success: true }
  }

  // Whatever other action arrives is handled as a test, and needs a title and a body.
  const { data } = parseBody(call, testSchema)
  await limit(backend, `test push ${userId}`, TESTS_IN_TEN_MINUTES)
  const ownDevices = await database.query<{ id: string }>(
    'select id from app.push_subscriptions where user_id = $1',
    [userId],
  )
  const push = { ...data, tag: 'test-notification', clickAction: '/settings/notifications' }
  // One device that fails must not stop the pushes to the others.
  const outcomes = await Promise.allSettled(ownDevices.map(({ id }) => sendPush(backend, id, push)))
  // A push counts only if it resolved to a truthy value. With three devices, one rejecting and one
  // resolving to false, `sent` is 1.
  const sentCount = outcomes.filter((outcome) => outcome.status === 'fulfilled' && outcome.value).length
  return { success: sentCount > 0, sent: sentCount }
}

export default pushNotifications
