import { guardedFetch } from '../outbound/guarded-fetch.ts'
import { signatureOf } from '../payments/signature.ts'
import { jsonOf, requireSuccess } from '../providers/answers.ts'
import { readSecret } from '../vault.ts'
import { type RunContext, RunFailure } from './run-context.ts'

/** Sends the event to the extension's endpoint, signed like every event that a store sends out. */
export async function callEndpoint({ backend, extension, event, timeoutMs }: RunContext): Promise<unknown> {
  const { name, endpoint_url: url, agency_extension_id: appId, config } = extension
  const secret = await readSecret(backend, extension.endpoint_secret_vault_id)
  if (!url) throw new RunFailure('It has no https endpoint that it could be asked at.')
  if (!secret) throw new RunFailure('It has no signing secret for its endpoint.')
  const body = JSON.stringify({ ...event, ...(appId && { config }) })
  const sentAt = Math.floor(Date.now() / 1000)
  const response = await guardedFetch(backend, url, {
    headers: {
      'content-type': 'application/json',
      'x-brellix-signature': `t=${sentAt},v1=${signatureOf(`${sentAt}.${body}`, secret)}`,
    },
    body,
    timeoutMs,
    maxBytes: 512 * 1024,
  })
  await requireSuccess(name, response, [secret])
  // An endpoint may acknowledge an event with a plain "OK".
  return jsonOf(name, response).catch(() => null)
}
