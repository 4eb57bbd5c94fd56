import type { Backend } from '../backend.ts'
import { HttpError } from '../edge-function.ts'
import { guardedFetch } from '../outbound/guarded-fetch.ts'
import { signatureOf } from '../payments/signature.ts'
import { jsonOf, requireSuccess } from '../providers/answers.ts'
import { unanswered } from '../providers/ask-provider.ts'
import { readSecret } from '../vault.ts'

export interface Extension {
  /** What the till and other callers know it by. */
  provider: string
  name: string
  execution: 'hosted' | 'remote'
  endpoint_url: string | null
  endpoint_secret_vault_id: string | null
}

/** The merchant's own provider that a store has put in the place of a built-in one. */
export async function selectedExtension(
  backend: Backend,
  storeId: string,
  provides: 'PaymentProvider' | 'MarketingProvider',
): Promise<Extension | undefined> {
  const [extension] = await backend.database.query<Extension>(
    `select e.name, e.execution, e.endpoint_url, e.endpoint_secret_vault_id,
       coalesce(nullif(e.manifest ->> 'provider_name', ''), trim(both '_' from regexp_replace(lower(e.name), '[^a-z0-9]+', '_', 'g'))) as provider
     from app.selected_extension($1, $2) e`,
    [storeId, provides],
  )
  return extension
}

/** Sends an event to the merchant's endpoint, signed like every event that a store sends out. */
export async function callExtension<Answer>(
  backend: Backend,
  extension: Extension,
  event: { type: string; store_id: string; data: object },
): Promise<Answer | null> {
  const secret = await readSecret(backend, extension.endpoint_secret_vault_id)
  if (extension.execution !== 'remote' || !extension.endpoint_url?.toLowerCase().startsWith('https://')) {
    throw new HttpError(
      'provider_not_configured',
      `${extension.name} has no https endpoint that it could be asked at.`,
    )
  }
  if (!secret) {
    throw new HttpError(
      'provider_not_configured',
      `${extension.name} has no signing secret for its endpoint.`,
    )
  }
  const body = JSON.stringify(event)
  const sentAt = Math.floor(Date.now() / 1000)
  const response = await guardedFetch(backend, extension.endpoint_url, {
    headers: {
      'content-type': 'application/json',
      'x-brellix-signature': `t=${sentAt},v1=${signatureOf(`${sentAt}.${body}`, secret)}`,
    },
    body,
  }).catch((error: unknown) => {
    throw unanswered(extension.name, error)
  })
  await requireSuccess(extension.name, response, [secret])
  // An endpoint may acknowledge an event with a plain "OK".
  return jsonOf<Answer | null>(extension.name, response).catch(() => null)
}
