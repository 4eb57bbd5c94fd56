/*
 * Lays out the API access section: a heading, then the cards for the signing secret, the key pairs
 * and the connected apps, which share nothing here but the store id.
 */
import type { SectionProps } from '../section-props'
import { ConnectedAppsCard } from './connected-apps-card'
import { KeyPairsCard } from './key-pairs-card'
import { SigningSecretCard } from './signing-secret-card'

export default function ApiKeysSettings({ storeId }: SectionProps) {
  return (
    <>
      <div>
        <h2 className="font-semibold text-base">Integration Settings</h2>
        <p className="text-ink-soft text-sm">Configure third-party service integrations and API access.</p>
      </div>
      <SigningSecretCard storeId={storeId} />
      <KeyPairsCard storeId={storeId} />
      <ConnectedAppsCard storeId={storeId} />
    </>
  )
}
