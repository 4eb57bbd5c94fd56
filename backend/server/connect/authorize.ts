/*
 * Backs the consent step through which a store's member lets an application connect. One path
 * describes the request for display and the other records the approval, and both put their input
 * through the same check of client, redirect address and scopes. An approval produces a random
 * code that travels back in the redirect address, while the database row holds its hash.
 */
import { randomBytes } from 'node:crypto'
import * as z from 'zod'
import type { ConnectAuthorizeRequest } from '../../../src/services/connect/protocol.ts'
import type { Backend } from '../backend.ts'
import { HttpError, parseBody } from '../edge-function.ts'
import type { Fields } from '../json.ts'
import { requireMember } from '../public/member.ts'
import { sha256 } from '../sha256.ts'
import { allowedOf, findClient, requireActive } from './clients.ts'

const requestSchema = z.object({
  client_id: z.string(),
  redirect_uri: z.string(),
  scope: z.string(),
  state: z.string().max(2000).nullish(),
  // The consent page shows every other value as the sandbox.
  environment: z.enum(['production', 'sandbox']).catch('sandbox'),
})

async function checkRequest(backend: Backend, body: Fields) {
  const request = parseBody({ body }, requestSchema)
  const client = requireActive(await findClient(backend, request.client_id))
  // The address must equal a registered one character for character, so an added query parameter
  // is enough to refuse it. The parse check keeps the later new URL(redirect_uri) in approve from
  // throwing.
  if (!client.redirect_uris.includes(request.redirect_uri) || !URL.canParse(request.redirect_uri))
    throw new HttpError(
      'invalid_redirect_uri',
      'This redirect address is not registered for the application.',
    )
  return { ...request, client, scopes: allowedOf(client, request.scope.split(/\s+/)) }
}

/** What the consent page shows. */
export async function describeRequest(backend: Backend, query: Fields): Promise<ConnectAuthorizeRequest> {
  const { client, redirect_uri, scopes, environment } = await checkRequest(backend, query)
  return {
    client: { client_id: client.client_id, name: client.name, logo_url: client.logo_url ?? undefined },
    request: { redirect_uri, scopes, environment, receives_webhooks: client.webhook_url !== null },
  }
}

/** Records the merchant's approval under a new code, and names the address that delivers the code. */
export async function approve(backend: Backend, request: Request, body: Fields) {
  await requireMember(backend, request, body.store_id)
  // The call above names no permission, so a member who merely lacks this one gets the clearer
  // message, and errors other than a 403 pass through unchanged.
  await requireMember(backend, request, body.store_id, 'manage_api_keys').catch((error) => {
    if (!(error instanceof HttpError && error.status === 403)) throw error
    throw new HttpError('forbidden', 'Your role cannot connect apps. Ask an owner or administrator.', 403)
  })
  const { client, redirect_uri, scopes, environment, state } = await checkRequest(backend, body)
  const code = randomBytes(32).toString('hex')
  // Selecting from stores yields no row when the store is missing or when the client has an
  // agency_id that differs from the store's. A null agency_id lifts that restriction.
  const issuedCodes = await backend.database.query(
    `with expired as (delete from app.connect_codes where expires_at < app.now())
     insert into app.connect_codes (code_hash, client_id, store_id, redirect_uri, environment, scopes, expires_at)
     select $1, $2, id, $4, $5, string_to_array($6, ' '), app.now() + interval '10 minutes'
     from stores where id = $3 and ($7::uuid is null or agency_id = $7) returning 1`,
    [
      sha256(code),
      client.client_id,
      body.store_id,
      redirect_uri,
      environment,
      scopes.join(' '),
      client.agency_id,
    ],
  )
  // An agency's own apps are for its merchants.
  if (issuedCodes.length === 0)
    throw new HttpError('forbidden', 'This application is not available to your store.', 403)

  const target = new URL(redirect_uri)
  // Setting parameters on the parsed address keeps those it already has: "/callback?from=store"
  // becomes "/callback?from=store&code=…".
  target.searchParams.set('code', code)
  if (state) target.searchParams.set('state', state)
  return { redirect_to: target.href }
}
