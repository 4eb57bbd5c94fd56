/*
 * Adds a webhook address and a test payment to the shared provider card, the test either as a QR
 * code or as a redirect. Testing opens only while the form holds a masked publishable key; a
 * freshly typed one brings a notice to save first. The parent owns the state of the test: `onTest`
 * starts it, `checkoutUrl` brings the address to draw, and `onResetTest` puts the code away.
 */
import { isMaskedSecret, STRIPE_MERCHANT_WEBHOOK_URL } from '@/services/settings/payment-settings'
import { Button } from '@/ui/button'
import { Notice } from '@/ui/notice'
import { QrCode } from '@/ui/qr-code'
import { RadioGroup } from '@/ui/radio-group'
import { AddressBox, AddressToCopy, TestResult } from './provider-fields'
import { ProviderMethodCard, type ProviderMethodCardProps } from './provider-method-card'

type TestType = 'qr' | 'direct'

export interface StripeMethodCardProps extends Omit<ProviderMethodCardProps, 'method' | 'children'> {
  testing: boolean
  testResult: string | null
  testType: TestType
  setTestType: (type: TestType) => void
  checkoutUrl: string
  onTest: () => void
  /**
   * `useProviderTests` keeps a QR test running for as long as its code is shown. The choice of
   * test and the main button stay blocked until then, so this call is the way out.
   */
  onResetTest: () => void
}

/**
 * `label` and `hint` describe the choice, while `action` and `running` are the button's texts
 * before and during a test. The keys must match `TestType`, which picks the entry.
 */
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
  testing,
  testResult,
  testType,
  setTestType,
  checkoutUrl,
  onTest,
  onResetTest,
  ...settings
}: StripeMethodCardProps) {
  const publishableKey = settings.form.credentials.stripe_publishable_key
  // Typing over a stored key makes this false again, so the choice of test disappears and the
  // button is disabled until the new key has been saved.
  const isStored = isMaskedSecret(publishableKey)
  const test = TESTS[testType]
  return (
    <ProviderMethodCard {...settings} method="stripe">
      <AddressBox title="Webhook URL (add this in your Stripe dashboard)">
        <AddressToCopy address={STRIPE_MERCHANT_WEBHOOK_URL} />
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
    </ProviderMethodCard>
  )
}
