import {
  PAYMENT_CREDENTIALS,
  PAYMENT_METHODS,
  type PaymentCredential,
  type PaymentProvider,
} from '../../../src/services/payments/payment-methods.ts'
import type { Backend } from '../backend.ts'
import type { Row } from '../database/database.ts'
import { type EdgeCall, HttpError, storeOfCaller } from '../edge-function.ts'
import { tellRefused } from '../oauth/connection.ts'
import { callProvider, type ProviderRequest } from '../providers/call-provider.ts'
import { isRefusedAccount, ProviderError } from '../providers/provider-error.ts'
import { isUuid } from '../uuid.ts'
import { readSecret } from '../vault.ts'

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

  isLive(provider: PaymentProvider): boolean {
    return this.setting(`${provider}_environment`) === PAYMENT_METHODS[provider].environments.live
  }

  /**
   * Asks the provider in the environment that the store has chosen. Cashiers can't mend keys that it refuses, so the
   * store's owner is told too.
   */
  async ask<Answer>(provider: PaymentProvider, path: string, request: ProviderRequest): Promise<Answer> {
    try {
      return await callProvider(this.backend, provider, path, { ...request, sandbox: !this.isLive(provider) })
    } catch (error) {
      // Keys that are exchanged for a token are all that such a request has, and M-Pesa refuses them with a 400.
      const isSignIn = request.basic && error instanceof ProviderError && !error.isTemporary
      if (isSignIn || isRefusedAccount(error))
        await tellRefused(this.backend, this.id, PAYMENT_METHODS[provider].label, 'provider_refused')
      throw error
    }
  }

  /** A refusal names the credential that the merchant has to enter. */
  async credential(name: PaymentCredential): Promise<string> {
    const secret = await readSecret(this.backend, this.setting(`${name}_vault_id`))
    const { provider, label } = PAYMENT_CREDENTIALS[name]
    // It is told that test cards have paid, and the till would hand over the goods for nothing.
    const isTestKey = this.isLive(provider) && /^[sr]k_test_/.test(secret ?? '')
    if (secret && !isTestKey) return secret
    // "Client ID" is "client ID" in a sentence.
    const key = label.replace(/\b[A-Z](?=[a-z])/g, (letter) => letter.toLowerCase())
    const method = PAYMENT_METHODS[provider].label
    if (isTestKey) await tellRefused(this.backend, this.id, method, 'provider_refused')
    throw new HttpError(
      'provider_not_configured',
      isTestKey
        ? `${method} is set to live payments, but its ${key} is a test key. Enter the live one under Settings → Payments.`
        : `${method} is not set up for this store: its ${key} is missing. Add it under Settings → Payments.`,
    )
  }
}

export async function findPayingStore(backend: Backend, storeId: unknown): Promise<PayingStore | undefined> {
  const [row] = isUuid(storeId)
    ? await backend.database.query<{ store_name: string; currency: string; settings: Row | null }>(
        `select s.store_name, upper(coalesce(
           (select c.currency_code from store_currencies c where c.store_id = s.id and c.is_default limit 1), s.currency, 'USD')) as currency,
           (select to_jsonb(p) from payment_settings p where p.store_id = s.id) as settings
         from stores s where s.id = $1`,
        [storeId],
      )
    : []
  return row && new PayingStore(backend, String(storeId), row.store_name, row.currency, row.settings ?? {})
}

export async function payingStore(backend: Backend, storeId: unknown): Promise<PayingStore> {
  const store = await findPayingStore(backend, storeId)
  if (!store) throw new HttpError('not_found', 'This store was not found.', 404)
  return store
}

/** The payment setup of the store in `body.storeId`, for callers who hold one of the permissions there. */
export async function payingStoreOfCaller(call: EdgeCall, ...permissions: string[]): Promise<PayingStore> {
  return payingStore(call.backend, await storeOfCaller(call, call.body.storeId, ...permissions))
}
