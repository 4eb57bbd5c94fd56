/*
 * Lays out how the total of a sale comes about, as rows of a description list. It calculates
 * nothing: the amounts arrive finished in `totals`, while `chosen` adds the name of the reward and
 * the code and balance of the gift card. Whether prices include tax decides the first rows, and
 * the discounts follow in either case.
 */
import type { ReactNode } from 'react'
import { useCurrency } from '@/foundation/money/use-currency'
import { type CheckoutTotals, type ChosenOffers, taxLabel } from '@/services/checkout/totals'
import { cn } from '@/ui/cn'

/**
 * Renders a `dt` and `dd` pair, so it belongs inside a `dl`. A long label may shrink and wrap, but
 * the amount keeps its width.
 */
function Amount({
  label,
  children,
  className,
}: {
  label: ReactNode
  children: ReactNode
  className?: string
}) {
  return (
    <div className={cn('flex items-baseline justify-between gap-4', className)}>
      <dt className="min-w-0 text-ink-soft">{label}</dt>
      <dd className="shrink-0 text-ink tabular-nums">{children}</dd>
    </div>
  )
}

interface CheckoutTotalsSummaryProps {
  totals: CheckoutTotals
  chosen: ChosenOffers
  /** The totals of prices with tax tell it apart. */
  showsTax: boolean
}

/** The breakdown of the total; the total itself is shown beside the pay button. */
export function CheckoutTotalsSummary({ totals, chosen, showsTax }: CheckoutTotalsSummaryProps) {
  const { formatPrice } = useCurrency()
  const { giftCard, automationRule } = chosen
  // Built once for two places. When prices include tax it appears only with `showsTax`; otherwise
  // it always appears, as the subtotal alone would not explain the total.
  const tax = <Amount label={taxLabel('VAT', totals.taxRate)}>{formatPrice(totals.tax)}</Amount>
  // Puts the minus sign in front of a positive amount. The callers let only amounts above zero
  // through, so there is neither a row of minus zero nor a doubled sign.
  const less = (amount: number) => <span className="text-success-ink">{`-${formatPrice(amount)}`}</span>
  // A valid card that pays nothing loses its minus row but still shows its balance and usable
  // amount. With `giftCardValid` at null neither those two rows nor the reason appear.
  return (
    <dl className="flex flex-col gap-1.5">
      {totals.pricesIncludeTax ? (
        <>
          <Amount label={showsTax ? 'Total (incl. tax)' : 'Total'}>{formatPrice(totals.subtotal)}</Amount>
          {showsTax && (
            <>
              <Amount label="Subtotal (excl. tax)">{formatPrice(totals.subtotalBeforeTax)}</Amount>
              {tax}
            </>
          )}
        </>
      ) : (
        <>
          <Amount label="Subtotal">{formatPrice(totals.subtotal)}</Amount>
          {tax}
        </>
      )}
      {totals.promotionDiscounts
        .filter(({ discount }) => discount > 0)
        .map(({ promotion, discount }) => (
          <Amount key={promotion.id} label={`${promotion.name} (${promotion.type})`}>
            {less(discount)}
          </Amount>
        ))}
      {totals.campaignDiscounts
        .filter(({ discount }) => discount > 0)
        .map(({ campaign, discount }) => (
          <Amount key={campaign.id} label={`Campaign: ${campaign.name}`}>
            {less(discount)}
          </Amount>
        ))}
      {automationRule && totals.automationDiscount > 0 && (
        <Amount label={`Reward (${automationRule.name})`}>{less(totals.automationDiscount)}</Amount>
      )}
      {giftCard && totals.giftCardDiscount > 0 && (
        <Amount label={`Gift Card (${giftCard.code})`}>{less(totals.giftCardDiscount)}</Amount>
      )}
      {giftCard && totals.giftCardValid && (
        <>
          <Amount label="• Card Balance:" className="text-xs">
            {formatPrice(giftCard.balance)}
          </Amount>
          <Amount label="• Usable Amount:" className="text-xs">
            {formatPrice(totals.giftCardDiscount)}
          </Amount>
        </>
      )}
      {giftCard && totals.giftCardValid === false && (
        <p className="text-danger-ink text-xs">{totals.giftCardReason}</p>
      )}
    </dl>
  )
}
