/*
 * Adds a webhook address and a checkout test to the settings card that provider methods share. It
 * keeps no state: a click calls `onTest`, and the parent reports back through `testing` and
 * `testResult`. All other props go on to `ProviderMethodCard` as they came.
 */
import { PAYSTACK_MERCHANT_WEBHOOK_URL } from '@/services/settings/payment-settings'
import { Button } from '@/ui/button'
import { AddressBox, AddressToCopy, TestResult } from './provider-fields'
import { ProviderMethodCard, type ProviderMethodCardProps } from './provider-method-card'

/**
 * `method` and `children` are left out because this card sets both itself.
 */
export interface PaystackMethodCardProps extends Omit<ProviderMethodCardProps, 'method' | 'children'> {
  testing: boolean
  /**
   * Null means that there is nothing to tell, and `TestResult` then draws an empty status box.
   */
  testResult: string | null
  onTest: () => void
}

export function PaystackMethodCard({ testing, testResult, onTest, ...settings }: PaystackMethodCardProps) {
  return (
    <ProviderMethodCard {...settings} method="paystack">
      <AddressBox title="Webhook URL (add this in your Paystack dashboard)">
        <AddressToCopy address={PAYSTACK_MERCHANT_WEBHOOK_URL} />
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
    </ProviderMethodCard>
  )
}
