/*
 * Finds the payment provider that a merchant has built and selected, and sends signed events to
 * its endpoint. The row from the lookup carries what the call needs: where to send, and under
 * which id the vault keeps the signing secret. Both checks of that configuration come before the
 * request, so an incomplete one ends in a refusal and nothing is sent.
 */
import { Refusal } from '../edge-function.ts'
import { readSecret } from '../vault.ts'
import { askProvider } from './provider.ts'
import { signatureOf } from './signature.ts'
import type { PayingStore } from './store.ts'

interface Extension {
  name: string
  execution: 'hosted' | 'remote'
  endpoint_url: string | null
  endpoint_secret_vault_id: string | null
}

/** The payment provider of the merchant's own that goes by this id, if it is the one in use. */
export async function findExtension(store: PayingStore, provider: string): Promise<Extension | undefined> {
  // Without a provider_name in its manifest, an extension goes by its own name: "My Pay!" becomes
  // my_pay_ and, trimmed, my_pay.
  const [extension] = await store.backend.database.query<Extension>(
    `select e.name, e.execution, e.endpoint_url, e.endpoint_secret_vault_id from store_provider_selection s
     join merchant_extensions e on e.id = s.extension_id and e.enabled and e.store_id = s.store_id
     where s.store_id = $1 and s.interface = 'PaymentProvider' and s.environment = 'production'
       and coalesce(nullif(e.manifest ->> 'provider_name', ''), trim(both '_' from regexp_replace(lower(e.name), '[^a-z0-9]+', '_', 'g'))) = $2`,
    [store.id, provider],
  )
  return extension
}

export interface PaymentOutput {
  redirect_url?: string | null
  reference?: string
  status?: string
  /** What came in, where the provider says so. */
  amount?: number
  unsupported_provider?: boolean
}

/** Sends an event to the merchant's endpoint, signed like every event that a store sends out. */
export async function callExtension(
  store: PayingStore,
  extension: Extension,
  event: { type: string; data: object },
): Promise<PaymentOutput> {
  const secret = await readSecret(store.backend, extension.endpoint_secret_vault_id)
  if (extension.execution !== 'remote' || !extension.endpoint_url?.toLowerCase().startsWith('https://')) {
    throw new Refusal(
      'provider_not_configured',
      `${extension.name} has no https endpoint that payments could be sent to.`,
    )
  }
  if (!secret) {
    throw new Refusal('provider_not_configured', `${extension.name} has no signing secret for its endpoint.`)
  }
  // Serialized once, because the signature covers exactly these characters. store_id is spread
  // last, so an event can't replace it.
  const body = JSON.stringify({ ...event, store_id: store.id })
  // Whole seconds. The time is signed together with the body, so neither can be changed alone.
  const sentAt = Math.floor(Date.now() / 1000)
  return askProvider<PaymentOutput>(extension.name, extension.endpoint_url, {
    headers: {
      'content-type': 'application/json',
      'x-brellix-signature': `t=${sentAt},v1=${signatureOf(`${sentAt}.${body}`, secret)}`,
    },
    body,
  })
}
