/*
 * Builds the two detail dialogs for marketing advice, one for a customer and one for a whole
 * segment. Both show the same four offers: gift card, BOGO, bundle and discount. The customer
 * dialog sums each up in two lines, while the segment dialog spells them out as labelled facts.
 * Small helpers here keep the boxes, fact lists and minimum amounts alike in both.
 */
import type { ReactNode } from 'react'
import { formatStoreDate } from '@/foundation/locale/dates'
import { useCurrency } from '@/foundation/money/use-currency'
import type { CustomerRecommendation, SegmentRecommendation } from '@/services/customers/recommendations'
import { DetailList } from '@/ui/detail-list'
import { FollowUpPriorityBadge, SegmentBadge } from '../badges'
import { InfoDialog } from '../panel-parts'
import { lastPurchaseText } from './recommendation-columns'

/**
 * The shared frame of an offer. The customer dialog reaches it through OfferSummary, the segment
 * dialog directly.
 */
function Offer({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section className="rounded-lg bg-canvas p-3">
      <h3 className="mb-1.5 font-medium text-ink">{title}</h3>
      {children}
    </section>
  )
}

function OfferSummary({ title, offer, terms }: { title: string; offer: string; terms: string }) {
  return (
    <Offer title={title}>
      <p>{offer}</p>
      <p className="text-ink-soft text-xs">{terms}</p>
    </Offer>
  )
}

/**
 * Turns an object into label and value rows. Text keys keep the order they are written in, so the
 * order in the object is the order on screen. A repeated label would overwrite the earlier row.
 */
function facts(byLabel: Record<string, ReactNode>) {
  return <DetailList items={Object.entries(byLabel).map(([label, value]) => ({ label, value }))} />
}

/**
 * A hook, since the formatter comes from one, so call it at the top level of a component.
 */
function useAmounts() {
  const { formatPrice } = useCurrency()
  // Null and 0 both read "None", so an offer without a minimum doesn't show a price of zero.
  const minimumOf = ({ minimumPurchase }: { minimumPurchase: number | null }) =>
    minimumPurchase ? formatPrice(minimumPurchase) : 'None'
  return { formatPrice, minimumOf }
}

/**
 * The caller mounts this while a customer is open and unmounts it from onClose. It holds no state
 * of its own, so what it shows follows the advice passed in.
 */
export function CustomerRecommendationDialog({
  advice,
  onClose,
}: {
  advice: CustomerRecommendation
  onClose: () => void
}) {
  const { formatPrice, minimumOf } = useAmounts()
  // A discount of type "none" gets no box, which leaves three offers in the grid. Otherwise a
  // value of 15 reads "15% off". The average purchase is rounded to a whole number before
  // formatting, as a mean can have a fraction: 1249.5 becomes 1250.
  const { giftCard, bogo, bundle, discount } = advice
  return (
    <InfoDialog
      title={advice.customerName}
      description={
        <>
          <SegmentBadge segment={advice.segment} /> <FollowUpPriorityBadge priority={advice.priority} />
        </>
      }
      onClose={onClose}
    >
      <p className="font-medium">{advice.urgencyMessage}</p>
      {facts({
        'Last Purchase:': lastPurchaseText(advice),
        'LTV:': formatPrice(advice.totalLifetimeValue),
        'Avg Purchase:': formatPrice(Math.round(advice.avgPurchaseValue)),
        'Transactions:': advice.transactionCount,
        'Action By:': formatStoreDate(advice.actionBy),
      })}
      <div className="grid gap-3 sm:grid-cols-2">
        <OfferSummary
          title="Gift Card"
          offer={formatPrice(giftCard.suggestedAmount)}
          terms={`${giftCard.expiryDays} days | ROI: ${giftCard.expectedROI}`}
        />
        <OfferSummary title="BOGO" offer={bogo.condition} terms={`Min: ${minimumOf(bogo)}`} />
        <OfferSummary title="Bundle" offer={`${bundle.suggestedDiscount} off`} terms={bundle.focus} />
        {discount.type !== 'none' && (
          <OfferSummary
            title="Discount"
            offer={`${discount.value}% off`}
            terms={`Min: ${minimumOf(discount)}`}
          />
        )}
      </div>
    </InfoDialog>
  )
}

/**
 * Adds what applies to the segment as a whole, such as its customer count, the expected return,
 * and the basis and trigger of the gift card.
 */
export function SegmentRecommendationDialog({
  advice,
  onClose,
}: {
  advice: SegmentRecommendation
  onClose: () => void
}) {
  const { formatPrice, minimumOf } = useAmounts()
  // Here the discount box stays even for type "none": it reads "Type: None" and still gives the
  // reason. The value and minimum are read for the other types alone. The spread comes first in
  // the object, which keeps the reason as the last row.
  const { giftCard, bogo, bundle, discount } = advice
  return (
    <InfoDialog
      size="lg"
      title={
        <>
          <SegmentBadge segment={advice.segment} /> ({advice.customerCount} customers){' '}
          <FollowUpPriorityBadge priority={advice.priority} />
        </>
      }
      description={
        <>
          <p>{advice.description}</p>
          <p>Expected ROI: {advice.estimatedROI}</p>
        </>
      }
      onClose={onClose}
    >
      <div className="grid gap-3 sm:grid-cols-2">
        <Offer title="Gift Card Strategy">
          {facts({
            'Amount:': formatPrice(giftCard.suggestedAmount),
            'Basis:': giftCard.calculationBasis,
            'Expiry:': `${giftCard.expiryDays} days`,
            'Trigger:': giftCard.trigger,
            'Expected ROI:': giftCard.expectedROI,
          })}
        </Offer>
        <Offer title="BOGO Promotion">
          {facts({
            'Target:': bogo.targetProducts,
            'Condition:': bogo.condition,
            'Min Purchase:': minimumOf(bogo),
            'Duration:': `${bogo.durationDays} days`,
          })}
        </Offer>
        <Offer title="Bundle Strategy">
          {facts({
            'Strategy:': bundle.strategy,
            'Discount:': bundle.suggestedDiscount,
            'Min Purchase:': minimumOf(bundle),
            'Focus:': bundle.focus,
          })}
        </Offer>
        <Offer title="Discount Strategy">
          {facts({
            ...(discount.type === 'none'
              ? { 'Type:': 'None' }
              : {
                  'Type:': 'Percentage',
                  'Value:': `${discount.value}%`,
                  'Min Purchase:': minimumOf(discount),
                }),
            'Reason:': discount.reason,
          })}
        </Offer>
      </div>
    </InfoDialog>
  )
}
