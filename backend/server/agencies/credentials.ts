import type { Backend } from '../backend.ts'
import { HttpError } from '../edge-function.ts'
import { readSecret } from '../vault.ts'

interface Offer {
  config: Record<string, string> | null
  secret_refs: Record<string, string> | null
}

/**
 * The app that a client store's agency has registered at a provider, with all of its `values` by alias; undefined for
 * a store without an agency. It refuses when the agency doesn't offer the provider: the platform's app never stands in.
 */
export async function agencyCredentials(backend: Backend, storeId: string, provider: string) {
  const [offer] = await backend.database.query<Offer>(
    `select i.config, i.secret_refs from stores s
     left join agency_integrations i on i.agency_id = s.agency_id and i.provider = $2 and i.enabled
     where s.id = $1 and s.agency_id is not null`,
    [storeId, provider],
  )
  if (!offer) return undefined
  const values: Record<string, string | null> = { ...offer.config }
  for (const [alias, reference] of Object.entries(offer.secret_refs ?? {}))
    values[alias] = await readSecret(backend, reference)
  const clientId = values.client_id ?? values.oauth_client_id ?? values.app_id ?? values.api_key
  const clientSecret =
    values.client_secret ?? values.oauth_client_secret ?? values.app_secret ?? values.api_secret
  if (clientId && clientSecret) return { clientId, clientSecret, values }
  throw new HttpError('provider_not_configured', 'This integration is not offered on your platform.')
}
