/*
 * Tells the operator where a merchant is paid and what to check before transferring. It loads the
 * destination by the payout's merchant store, then compares the payout with what is due now and
 * puts warnings about shortfall, unshipped orders and suspension above the accounts. The warnings
 * only inform: nothing here blocks a transfer.
 */
import { useQuery } from '@tanstack/react-query'
import { formatStoreDate } from '@/foundation/locale/dates'
import { formatAmount } from '@/foundation/money/format-amount'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { formatCount } from '@/foundation/text/plural'
import { asSentence } from '@/foundation/text/words'
import { TEXT_FIELDS, type TextFieldName } from '@/services/receivables/payment-method-templates'
import { QueryState } from '@/shared/lists/query-state'
import { DetailList } from '@/ui/detail-list'
import { Notice } from '@/ui/notice'
import { type MarketplacePayout, payoutDestinationQuery } from './payouts-service'

/**
 * Also the order in which the details are listed. Fields that an account leaves empty are dropped
 * rather than shown blank.
 */
const BANK_FIELDS = ['bank_name', 'account_name', 'account_number', 'branch', 'swift_code'] as const

/**
 * The labels are shared with payment method templates, where some are marked as optional. That
 * mark makes no sense beside a filled-in value, so it is removed.
 */
const labelOf = (field: TextFieldName) => TEXT_FIELDS[field].label.replace(' (Optional)', '')

/** Where the operator transfers the money, as far as the seller has said. */
export function PayoutDestination({ payout }: { payout: MarketplacePayout }) {
  const zone = useStoreTimezone()
  // The first warning compares the payout with the amount due in its own currency, counting a
  // missing currency as 0. With a net of 500 and 320 due it says that 320 is left; with -40 due it
  // says 0, because of Math.max. Settled payouts skip this check. Bank accounts are keyed by name
  // and details together, so two accounts with the same name but different details stay apart. The
  // notice that nothing is set up needs both sources to be absent: no connected account and no
  // bank accounts.
  return (
    <QueryState
      query={useQuery(payoutDestinationQuery(payout.merchant_store_id))}
      errorTitle="Failed to load where the merchant is paid"
    >
      {({ store_name, is_suspended, suspended_for, due, unshipped, bank_accounts, connected_account }) => (
        <>
          {payout.status !== 'settled' && (due[payout.currency] ?? 0) < payout.net_payout && (
            <Notice tone="warning" title="Less than this is due by now">
              {`After refunds and deductions since the last cycle, ${formatAmount(Math.max(0, due[payout.currency] ?? 0), payout.currency)} is left for ${store_name}. Run a cycle first, and transfer what it says.`}
            </Notice>
          )}
          {unshipped.orders > 0 && (
            <Notice
              tone={unshipped.late ? 'warning' : 'info'}
              title={`${formatCount(unshipped.orders, 'paid order')} not shipped yet, worth ${formatAmount(unshipped.amount, unshipped.currency)}`}
            >
              {`${unshipped.late ? `${formatCount(unshipped.late, 'order')} for over a week. ` : ''}A payout also covers orders that have not been shipped. Ask ${store_name} about them before you transfer it.`}
            </Notice>
          )}
          {is_suspended && (
            <Notice tone="warning" title={`${store_name} is suspended`}>
              {`${suspended_for ? asSentence(suspended_for) : 'No reason was given.'} Make sure that this payout is still due before you transfer it.`}
            </Notice>
          )}
          {bank_accounts.map(({ name, details, changed_by, changed_at }) => (
            <section key={JSON.stringify([name, details])} aria-label={name} className="flex flex-col gap-2">
              <h3 className="font-medium text-sm">{name}</h3>
              <DetailList
                items={BANK_FIELDS.flatMap((field) =>
                  details[field] ? [{ label: labelOf(field), value: String(details[field]) }] : [],
                )}
              />
              {changed_at && (
                <Notice tone="warning">
                  {`${changed_by ?? 'Somebody'}, who doesn’t own the store, changed this on ${formatStoreDate(changed_at, zone)}, after the last payout. Ask the owner before you pay to it.`}
                </Notice>
              )}
            </section>
          ))}
          {connected_account && (
            <DetailList
              items={[
                {
                  label: 'Stripe account',
                  value: <span className="select-all font-mono">{connected_account}</span>,
                },
              ]}
            />
          )}
          {!connected_account && bank_accounts.length === 0 && (
            <Notice tone="warning">{`${store_name} has not said yet where to pay. Ask the owner for a bank account.`}</Notice>
          )}
        </>
      )}
    </QueryState>
  )
}
