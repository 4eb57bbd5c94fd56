/*
 * Asks the operator why a transfer failed and notes it on the payout, which makes it due again.
 */
import { formatAmount } from '@/foundation/money/format-amount'
import { TextEntryDialog } from '../text-entry-dialog'
import { type MarketplacePayout, markPayoutFailed, PAYOUT_KEYS } from './payouts-service'

export function MarkFailedDialog({ payout, onClose }: { payout: MarketplacePayout; onClose: () => void }) {
  // A negative net means that money was to come from the merchant. The sign moves into the
  // wording: -40 reads as 40 from the merchant, not as -40 to them. The reference goes along on
  // saving, so that a newer transfer isn't marked failed by mistake.
  const isOwed = payout.net_payout < 0
  const amount = formatAmount(Math.abs(payout.net_payout), payout.currency)
  return (
    <TextEntryDialog
      title="Mark payout failed"
      description={`The transfer ${payout.payout_reference} of ${amount} ${isOwed ? 'from' : 'to'} merchant ${payout.merchant_name} came back or was never made. It is due again, and the merchant is told why.`}
      label="Reason"
      placeholder="The merchant reads this"
      submitLabel="Mark failed"
      pendingLabel="Saving…"
      save={(reason) => markPayoutFailed(payout.id, payout.payout_reference ?? '', reason)}
      invalidates={PAYOUT_KEYS}
      successToast="Payout marked failed"
      errorToast="Could not mark the payout failed"
      onClose={onClose}
    />
  )
}
