import { CreditCard } from 'lucide-react'
import { isMaskedSecret, type PaymentSettingsForm } from '@/services/settings/payment-settings'
import { CredentialField } from '@/shared/providers/credential-field'
import { ProviderCard } from '@/shared/providers/provider-card'
import { Button } from '@/ui/button'
import { Notice } from '@/ui/notice'
import { QrCode } from '@/ui/qr-code'
import { RadioGroup } from '@/ui/radio-group'
import {
  AddressBox,
  AddressToCopy,
  CurrencyCodeField,
  EnvironmentToggle,
  type MethodSwitches,
  TestResult,
} from './provider-fields'

type Stripe = PaymentSettingsForm['stripe']
type TestType = 'qr' | 'direct'

export interface StripeMethodCardProps extends MethodSwitches {
  value: Stripe
  onChange: (changes: Partial<Stripe>) => void
  storeCurrency: string
  webhookUrl: string
  testing: boolean
  testResult: string | null
  testType: TestType
  setTestType: (type: TestType) => void
  checkoutUrl: string
  onTest: () => void
  onResetTest: () => void
}

const TESTS = {
  qr: {
    label: 'QR Code',
    hint: 'Scan with your phone',
    action: 'Generate test QR code',
    running: 'Generating QR code...',
  },
  direct: {
    label: 'Direct Redirect',
    hint: 'Open the checkout now',
    action: 'Test checkout',
    running: 'Redirecting...',
  },
}

export function StripeMethodCard({
  value,
  onChange,
  storeCurrency,
  webhookUrl,
  testing,
  testResult,
  testType,
  setTestType,
  checkoutUrl,
  onTest,
  onResetTest,
  ...switches
}: StripeMethodCardProps) {
  const { environment, publishableKey } = value
  const isStored = isMaskedSecret(publishableKey)
  const test = TESTS[testType]
  return (
    <ProviderCard
      {...switches}
      title="Stripe"
      description="Cards, wallets and 100+ methods. Funds settle to your own Stripe account."
      icon={CreditCard}
    >
      <EnvironmentToggle
        value={environment}
        onChange={(next) => onChange({ environment: next })}
        environments={['test', 'live']}
      />
      <div className="grid gap-4 md:grid-cols-2">
        <CredentialField
          label="Publishable Key"
          value={publishableKey}
          onChange={(next) => onChange({ publishableKey: next })}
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
        <CredentialField
          label="Webhook Signing Secret"
          type="secret"
          value={value.webhookSecret}
          onChange={(webhookSecret) => onChange({ webhookSecret })}
          placeholder="whsec_..."
          hint="From your Stripe webhook endpoint. Starts with whsec_"
        />
        <CurrencyCodeField
          value={value.defaultCurrency}
          onChange={(defaultCurrency) => onChange({ defaultCurrency })}
          storeCurrency={storeCurrency}
        />
      </div>
      <AddressBox title="Webhook URL (add this in your Stripe dashboard)">
        <AddressToCopy address={webhookUrl} />
      </AddressBox>
      {publishableKey !== '' && !isStored && (
        <Notice tone="warning">Save your settings first — keys must be encrypted before you can test.</Notice>
      )}
      {isStored && (
        <RadioGroup
          aria-label="Test"
          look="cards"
          value={testType}
          onValueChange={setTestType}
          disabled={testing}
          options={[
            { value: 'qr', ...TESTS.qr },
            { value: 'direct', ...TESTS.direct },
          ]}
        />
      )}
      {checkoutUrl && testType === 'qr' && (
        <div className="flex flex-col items-center gap-2 rounded-lg border border-line p-4 text-sm">
          <p className="font-medium text-ink">Scan to test payment</p>
          <QrCode text={checkoutUrl} label="Test payment QR code" />
          <p className="text-ink-soft">Use test card 4242 4242 4242 4242</p>
          <Button size="sm" variant="ghost" onClick={onResetTest}>
            Cancel test
          </Button>
        </div>
      )}
      <div>
        <Button disabled={!isStored} busy={testing} onClick={onTest}>
          {testing ? test.running : test.action}
        </Button>
      </div>
      <TestResult text={testResult} />
    </ProviderCard>
  )
}
