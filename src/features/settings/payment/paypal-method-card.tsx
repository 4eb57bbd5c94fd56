/*
 * Draws the PayPal settings card without keeping state of its own. The texts shown come from
 * `value`, and edits to the Client ID, the Secret and the currency go out through `onChange`, one
 * key at a time. The parent has to merge each change and pass the new `value` back, or the field
 * falls back to its old text.
 */
import { Wallet } from 'lucide-react'
import type { PaymentSettingsForm } from '@/services/settings/payment-settings'
import { CredentialField } from '@/shared/providers/credential-field'
import { ProviderCard } from '@/shared/providers/provider-card'
import { CurrencyCodeField, EnvironmentToggle, type MethodSwitches } from './provider-fields'

type PayPal = PaymentSettingsForm['paypal']

export interface PayPalMethodCardProps extends MethodSwitches {
  value: PayPal
  /**
   * A call such as `onChange({ clientId })` carries that key alone, so a handler that put it in
   * place of the whole object would lose the secret and the currency.
   */
  onChange: (changes: Partial<PayPal>) => void
  /**
   * Only shown to the merchant, as placeholder and hint of the currency field. It is not written
   * into `value`, so an empty currency stays empty here.
   */
  storeCurrency: string
}

export function PayPalMethodCard({ value, onChange, storeCurrency, ...switches }: PayPalMethodCardProps) {
  return (
    <ProviderCard
      {...switches}
      title="PayPal"
      description="Buyers pay in a PayPal popup. Defaults to your store currency."
      icon={Wallet}
    >
      <EnvironmentToggle
        value={value.environment}
        onChange={(environment) => onChange({ environment })}
        environments={['sandbox', 'live']}
      />
      <div className="grid gap-4 md:grid-cols-2">
        <CredentialField
          label="Client ID"
          value={value.clientId}
          onChange={(clientId) => onChange({ clientId })}
          placeholder="Your PayPal app Client ID"
          hint="Used by the PayPal buttons. Stored securely."
        />
        <CredentialField
          label="Secret"
          type="secret"
          value={value.secret}
          onChange={(secret) => onChange({ secret })}
          placeholder="Your PayPal app Secret"
          hint="Encrypted and stored securely."
        />
        <CurrencyCodeField
          value={value.defaultCurrency}
          onChange={(defaultCurrency) => onChange({ defaultCurrency })}
          storeCurrency={storeCurrency}
        />
      </div>
    </ProviderCard>
  )
}
