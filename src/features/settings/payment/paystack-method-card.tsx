import { Landmark } from 'lucide-react'
import type { PaymentSettingsForm } from '@/services/settings/payment-settings'
import { CredentialField } from '@/shared/providers/credential-field'
import { ProviderCard } from '@/shared/providers/provider-card'
import { Button } from '@/ui/button'
import {
  AddressBox,
  AddressToCopy,
  EnvironmentToggle,
  type MethodSwitches,
  TestResult,
} from './provider-fields'

type Paystack = PaymentSettingsForm['paystack']

export interface PaystackMethodCardProps extends MethodSwitches {
  value: Paystack
  onChange: (changes: Partial<Paystack>) => void
  webhookUrl: string
  testing: boolean
  testResult: string | null
  onTest: () => void
}

export function PaystackMethodCard({
  value,
  onChange,
  webhookUrl,
  testing,
  testResult,
  onTest,
  ...switches
}: PaystackMethodCardProps) {
  const { environment } = value
  return (
    <ProviderCard
      {...switches}
      title="Paystack"
      description="Cards and local methods via your own Paystack account. Funds settle to you directly."
      icon={Landmark}
    >
      <EnvironmentToggle
        value={environment}
        onChange={(next) => onChange({ environment: next })}
        environments={['test', 'live']}
      />
      <div className="grid gap-4 md:grid-cols-2">
        <CredentialField
          label="Public Key"
          value={value.publicKey}
          onChange={(publicKey) => onChange({ publicKey })}
          placeholder={`pk_${environment}_...`}
          hint={`Starts with pk_${environment}_`}
        />
        <CredentialField
          label="Secret Key"
          type="secret"
          value={value.secretKey}
          onChange={(secretKey) => onChange({ secretKey })}
          placeholder={`sk_${environment}_...`}
          hint="Encrypted and stored securely."
        />
      </div>
      <AddressBox title="Webhook URL (add this in your Paystack dashboard)">
        <AddressToCopy address={webhookUrl} />
        <p className="text-ink-soft">
          Your Secret Key is required — incoming webhooks are cryptographically verified against it, and any
          that fail verification are rejected. Make sure this key matches the one in your Paystack dashboard.
        </p>
      </AddressBox>
      <div className="flex flex-wrap items-center gap-x-3 gap-y-2">
        <Button busy={testing} onClick={onTest}>
          {testing ? 'Opening checkout...' : 'Test checkout'}
        </Button>
        <p className="text-ink-faint text-xs">
          Opens the real Paystack payment window your customers will see.
        </p>
      </div>
      <TestResult text={testResult} />
    </ProviderCard>
  )
}
