/*
 * Notes that a payout has been transferred, under the reference the operator types. Before that it
 * warns if the payout has since become part of a later one, and shows either where the money goes
 * or, if the net isn't positive, a notice about money from the merchant.
 */
import { formatAmount } from '@/foundation/money/format-amount'
import { asSentence } from '@/foundation/text/words'
import { Notice } from '@/ui/notice'
import { TextEntryDialog } from '../text-entry-dialog'
import { PayoutDestination } from './payout-destination'
import { isTransferableAlone } from './payout-text'
import { type MarketplacePayout, markPayoutPaid, PAYOUT_KEYS } from './payouts-service'

export function MarkPaidDialog({ payout, onClose }: { payout: MarketplacePayout; onClose: () => void }) {
  // Saving also sends the net amount shown here, so the service knows which sum the operator acted
  // on. The dialog only records the payment; the transfer itself happens elsewhere.
  return (
    <TextEntryDialog
      title="Mark payout paid"
      description={asSentence(
        `Net ${formatAmount(payout.net_payout, payout.currency)} to merchant ${payout.merchant_name}`,
      )}
      label="Payment reference"
      placeholder="Visible in audit log"
      submitLabel="Mark paid"
      pendingLabel="Saving…"
      guarded={false}
      save={(reference) => markPayoutPaid(payout.id, reference, payout.net_payout)}
      invalidates={PAYOUT_KEYS}
      successToast="Payout marked paid"
      errorToast="Mark paid failed"
      onClose={onClose}
    >
      {isTransferableAlone(payout) && (
        <Notice tone="warning">
          This has become part of a later payout. Mark it paid only if you have transferred it on its own: the
          later one is then less by as much.
        </Notice>
      )}
      {payout.net_payout > 0 ? (
        <PayoutDestination payout={payout} />
      ) : (
        <Notice tone="warning">
          The merchant owes you this. Mark it paid only if they have sent you the money: otherwise it comes
          off their next payout.
        </Notice>
      )}
    </TextEntryDialog>
  )
}
