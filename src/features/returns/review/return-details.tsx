/*
 * Shows one return in full and offers the steps open to it: deciding on items, setting up an even
 * exchange or offering store credit. The record's status, its credit offer and the order's payment
 * status are reduced to a few flags, which choose the sections and notices shown. Totals of the
 * approved items supply both the exchange target and the credit amount. Exchanges and offers run
 * through shared mutations, while the exchange form only hands back its chosen lines.
 */
import type { ReactNode, Ref } from 'react'
import { formatStoreDate, formatStoreDateTime } from '@/foundation/locale/dates'
import { useCurrency } from '@/foundation/money/use-currency'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { humanizeSnakeCase } from '@/foundation/text/words'
import { saleNumber } from '@/services/sales/sale-number'
import { CustomFieldsPanel, type CustomFieldsPanelHandle } from '@/shared/custom-fields/custom-fields-panel'
import { RefundList } from '@/shared/refunds/refund-list'
import { ReplacementList } from '@/shared/returns/replacement-list'
import { Button } from '@/ui/button'
import { DetailList } from '@/ui/detail-list'
import { Notice } from '@/ui/notice'
import { ReturnTypeBadge } from '../return-badges'
import { ONCE_BACK } from '../return-question'
import { approvedTotals, isExchangeOrOffer, reasonLabel } from '../return-rules'
import type { ReturnView } from '../returns-service'
import { useReturnActions } from '../use-return-actions'
import { ExchangeSetup } from './exchange-setup'
import { ReturnItemCard } from './return-item-card'

/**
 * The hint also accepts false, so callers can write a condition followed by && and the text.
 */
function Section({ title, hint, children }: { title: string; hint?: string | false; children: ReactNode }) {
  return (
    <section className="flex min-w-0 flex-col gap-2">
      <div className="flex flex-wrap items-baseline justify-between gap-x-4">
        <h3 className="font-semibold text-ink">{title}</h3>
        {hint && <p className="text-ink-faint text-xs">{hint}</p>}
      </div>
      {children}
    </section>
  )
}

/** Facts without a value are left out. */
function Facts({ facts }: { facts: Record<string, ReactNode> }) {
  // The test is for truthiness, so false, null, 0 and an empty string all drop the row. A
  // formatted zero is a non-empty string and stays, which is why amounts that should vanish at
  // zero must arrive as false.
  return (
    <DetailList items={Object.entries(facts).flatMap(([label, value]) => (value ? { label, value } : []))} />
  )
}

/**
 * Shows at most one notice, chosen by the state of the credit offer. Without an offer it renders
 * nothing.
 */
function OfferBanner({
  record: { credit_offer_status, credit_offer_amount, status },
}: {
  record: ReturnView
}) {
  const { formatPrice } = useCurrency()
  // A null or zero amount gives an empty string, so the sentences below still read properly
  // without the brackets.
  const amount = credit_offer_amount ? ` (${formatPrice(credit_offer_amount)})` : ''
  if (credit_offer_status === 'pending')
    return (
      <Notice>
        {`Store credit offered${amount} — waiting for the customer to accept or request a refund. `}
        To refund them without an answer, use "Process Return" in the list.
      </Notice>
    )
  if (credit_offer_status === 'accepted')
    return <Notice tone="success">{`Customer accepted store credit${amount}.`}</Notice>
  // Past this point only a requested refund remains; a null or other status has already returned.
  if (credit_offer_status !== 'refund_requested') return null
  // The prompt to process needs the return to be still approved, so it disappears once the status
  // moves on while the notice itself stays.
  return (
    <Notice tone="warning">
      Customer requested a refund instead.
      {status === 'approved' &&
        ' Press "Process return" before you pay anything: it says who sends the money, and how.'}
    </Notice>
  )
}

interface ReturnDetailsProps {
  record: ReturnView
  /**
   * Passed straight to the custom fields panel, which gives the parent that panel's handle.
   */
  details: Ref<CustomFieldsPanelHandle>
  /**
   * Called only after the exchange mutation succeeds, so a failed exchange leaves the form and its
   * lines in place.
   */
  onExchanged: () => void
}

/**
 * Hooks run first, then the flags are derived, then the sections are laid out. Nothing is copied
 * into local state, so a changed record alters the available actions on the next render.
 */
export function ReturnDetails({ record, details, onExchanged }: ReturnDetailsProps) {
  const { formatPrice } = useCurrency()
  const timeZone = useStoreTimezone()
  const { exchange, offerCredit } = useReturnActions()
  const { id, status, customer, online_order: order, original_sale: sale, return_items: items } = record
  // Only approved items count here. The shelf value becomes the target of an exchange, while the
  // value is the amount offered as store credit.
  const totals = approvedTotals(items)
  const hasSeveral = items.length > 1
  // A cancelled return counts as rejected only if each of its items was rejected. Such a return
  // stays open to new decisions, unlike one cancelled with items in another state.
  const isRejected = status === 'cancelled' && items.every((item) => item.item_status === 'rejected')
  // A pending offer locks the items, since its amount was taken from the items approved when it
  // was made.
  const isActionable =
    (status === 'pending' || status === 'approved' || isRejected) && record.credit_offer_status !== 'pending'
  // Depends on the online order alone, so a return of a till sale without one is never treated as
  // refunded here.
  const isRefunded = order?.payment_status === 'refunded'
  // Gates both the exchange form and the credit offer. Any offer status closes them, including an
  // accepted offer or a requested refund, so a second settlement cannot be started from this view.
  const isUnsettled = status === 'approved' && !record.credit_offer_status && !isRefunded
  const isOnline = record.channel === 'online'
  // Number(null) is 0, so null and zero both give false and the fact is left out, while 12.5 gives
  // a formatted price.
  const positive = (amount: number | null) => Number(amount) > 0 && formatPrice(amount)

  // A customer's name falls back to the one on the order, but a linked customer without an email
  // shows none, even if the order has one. The notice about an already refunded order replaces the
  // offer banner while the return is actionable. For the exchange, approved items with a positive
  // quantity and amount are passed with the price paid before added tax: 21.60 with 1.60 tax
  // becomes 20.00. The credit offer also needs a linked customer, and its button is disabled when
  // the approved value is not above zero.
  return (
    <div className="flex flex-col gap-6 text-ink-soft text-sm">
      {status === 'processed' && (
        <RefundList
          owner={{ return_id: id }}
          isTillSale={record.original_sale_id !== null}
          giftCard={record.gift_card_code}
        />
      )}
      <div className="grid gap-6 sm:grid-cols-2">
        <Section title="Return information">
          <Facts
            facts={{
              Type: <ReturnTypeBadge type={record.return_type} lowerCase />,
              Date: formatStoreDate(record.return_date, timeZone),
              Total: formatPrice(record.total_return_amount),
              'Refund amount': positive(record.refund_amount),
              'Of it by gift card': positive(record.gift_card_refund),
              'Gift card': record.gift_card_code,
              'Items approved': hasSeveral && `${totals.count} of ${items.length}`,
            }}
          />
        </Section>
        <Section title="Customer & order">
          <Facts
            facts={{
              Customer:
                customer?.name ?? order?.customer_name ?? (isOnline ? 'Online shopper' : 'Walk-in customer'),
              Email: customer ? customer.email : order?.customer_email,
              'Online order': order && (order.order_number || saleNumber(order.id)),
              'Order total': order && formatPrice(order.total_amount),
              'In-store sale': sale && saleNumber(sale.id),
              'Sale total': sale && formatPrice(sale.total),
            }}
          />
        </Section>
      </div>

      <Section title="Reason">
        <div>
          <p className="text-ink">{reasonLabel(record.reason_code)}</p>
          {record.reason_description && <p>{record.reason_description}</p>}
        </div>
      </Section>

      <Section
        title="Returned items"
        hint={hasSeveral && isActionable && 'Approve or reject each item individually'}
      >
        <ul className="flex flex-col gap-2">
          {items.map((item) => (
            <ReturnItemCard
              key={item.id}
              item={item}
              isActionable={isActionable}
              isOffered={record.credit_offer_status === 'pending'}
            />
          ))}
        </ul>
      </Section>

      {record.replacement && (
        <Section title={isOnline ? 'Replacement to send' : 'Replacement'}>
          <ReplacementList replacement={record.replacement} />
        </Section>
      )}

      {isActionable && isRefunded ? (
        <Notice>The order was already refunded. Processing this return only takes its goods back.</Notice>
      ) : (
        <OfferBanner record={record} />
      )}
      {isUnsettled && order?.payment_status === 'partially_refunded' && (
        <Notice tone="warning">
          Part of the order was refunded earlier, without a return. If that was for these items, reject them.
        </Notice>
      )}
      {isUnsettled && record.return_type === 'exchange' && totals.shelfValue > 0 && (
        <Section title="Set up exchange (even swap)" hint={isOnline && ONCE_BACK}>
          <ExchangeSetup
            targetValue={totals.shelfValue}
            isOnline={isOnline}
            returned={items.flatMap(({ item_status, return_amount, quantity_returned, ...item }) =>
              item_status === 'approved' && quantity_returned && Number(return_amount) > 0
                ? { ...item, quantity: quantity_returned, paid: Number(return_amount) - item.added_tax }
                : [],
            )}
            submitting={exchange.isPending}
            onConfirm={(lines) => exchange.mutate({ id, lines }, { onSuccess: onExchanged })}
          />
        </Section>
      )}
      {isUnsettled && record.customer_id && (
        <div className="flex flex-wrap items-center justify-between gap-3 rounded-lg bg-canvas p-3">
          <div className="min-w-48 flex-1">
            <h3 className="font-medium text-ink">No suitable replacement?</h3>
            <p>
              {`Offer store credit${totals.value ? ` of ${formatPrice(totals.value)}` : ''} — the customer accepts it or requests a refund.`}
              {isOnline && ' Do this once the items are back: the credit is theirs as soon as they accept.'}
              {isExchangeOrOffer(record) &&
                ' To refund it at once, offer the credit, then use "Process Return" in the list.'}
            </p>
          </div>
          <Button
            busy={offerCredit.isPending}
            disabled={totals.value <= 0}
            onClick={() => offerCredit.mutate({ id, amount: totals.value })}
          >
            {offerCredit.isPending ? 'Offering…' : 'Offer store credit'}
          </Button>
        </div>
      )}

      {record.processed_at && (
        <Section title="Processing information">
          <div>
            <p>Processed on {formatStoreDateTime(record.processed_at, timeZone)}</p>
            {record.processed_by && <p>Processed by {record.processed_by}</p>}
            {record.refund_method && <p>Refund method: {humanizeSnakeCase(record.refund_method)}</p>}
          </div>
        </Section>
      )}
      {record.notes && (
        <Section title="Notes">
          <p className="whitespace-pre-line">{record.notes}</p>
        </Section>
      )}
      <CustomFieldsPanel storeId={record.store_id} entityType="returns" entityId={id} ref={details} />
    </div>
  )
}
