import type { AdAccount, AdProvider, AdStore } from './ad-account.ts'
import { googleAccount, googleCustomerOf } from './google-client.ts'
import { metaAccount, metaCustomerOf } from './meta-client.ts'

/** The ad account that a store has chosen. Throws where it has none. */
export async function openAdAccount(store: AdStore, provider: AdProvider): Promise<AdAccount> {
  return provider === 'google'
    ? googleAccount(await googleCustomerOf(store))
    : metaAccount(await metaCustomerOf(store))
}
