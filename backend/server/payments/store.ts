import type { Backend } from '../backend.ts'
import type { Row } from '../database/database.ts'
import { type EdgeCall, HttpError, requireUserId } from '../edge-function.ts'
import { isUuid } from '../uuid.ts'
import { readSecret } from '../vault.ts'
import { addressOf, PROVIDER_LABELS, type ProviderName } from './provider.ts'

const CREDENTIALS = {
  stripe_secret_key: 'secret key',
  stripe_webhook_secret: 'webhook signing secret',
  paypal_client_id: 'client ID',
  paypal_secret: 'secret',
  paystack_public_key: 'public key',
  paystack_secret_key: 'secret key',
  mpesa_api_key: 'consumer key',
  mpesa_api_secret: 'consumer secret',
  mpesa_passkey: 'passkey',
}
export type Credential = keyof typeof CREDENTIALS

/** A store as its payment providers know it. */
export class PayingStore {
  constructor(
    readonly backend: Backend,
    readonly id: string,
    readonly name: string,
    /** The currency that the till shows. */
    readonly currency: string,
    private readonly settings: Row,
  ) {}

  setting(column: string): string | null {
    const value = this.settings[column]
    return value === null || value === undefined || value === '' ? null : String(value)
  }

  isLive(provider: ProviderName): boolean {
    return this.setting(`${provider}_environment`) === (provider === 'mpesa' ? 'production' : 'live')
  }

  address(provider: ProviderName): string {
    return this.backend.settings.providerUrls[provider] ?? addressOf(provider, this.isLive(provider))
  }

  /** A refusal names the credential that the merchant has to enter. */
  async credential(name: Credential): Promise<string> {
    const secret = await readSecret(this.backend, this.setting(`${name}_vault_id`))
    if (secret) return secret
    const provider = PROVIDER_LABELS[name.split('_')[0] as ProviderName]
    throw new HttpError(
      'provider_not_configured',
      `${provider} is not set up for this store: its ${CREDENTIALS[name]} is missing. Add it under Settings → Payments.`,
    )
  }
}

export async function payingStore(backend: Backend, storeId: unknown): Promise<PayingStore> {
  const [row] = isUuid(storeId)
    ? await backend.database.query<{ store_name: string; currency: string; settings: Row | null }>(
        `select s.store_name, upper(coalesce(
           (select c.currency_code from store_currencies c where c.store_id = s.id and c.is_default limit 1), s.currency, 'USD')) as currency,
           (select to_jsonb(p) from payment_settings p where p.store_id = s.id) as settings
         from stores s where s.id = $1`,
        [storeId],
      )
    : []
  if (!row) throw new HttpError('not_found', 'This store was not found.', 404)
  return new PayingStore(backend, String(storeId), row.store_name, row.currency, row.settings ?? {})
}

/** The store that the body names, for its people who hold one of the permissions. */
export async function storeOfCaller(call: EdgeCall, ...permissions: string[]): Promise<PayingStore> {
  requireUserId(call)
  const { storeId } = call.body
  const [answer] = isUuid(storeId)
    ? await call.asCaller((inside) =>
        inside.query<{ may: boolean }>(`select app.may($1, variadic string_to_array($2, ',')) as may`, [
          storeId,
          permissions.join(),
        ]),
      )
    : []
  if (!answer?.may) throw new HttpError('forbidden', 'You may not do this in this store.', 403)
  return payingStore(call.backend, storeId)
}
