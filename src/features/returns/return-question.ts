/*
 * Puts into words what staff are about to confirm, from the preview of a return. An order already
 * refunded comes first, then store credit, then a refund, whose amount is split by the ways in
 * which it goes back. For store credit without a named customer there is separate advice on what
 * to do with the money. Nothing here changes the return itself.
 */
import { roundToCents } from '@/foundation/money/money'
import { paymentMethodLabels } from '@/shared/receipts/receipt-rules'
import type { ConfirmOptions } from '@/ui/confirm-dialog'
import type { ProcessType, ReturnPreview } from './return-decisions-service'

/** Shoppers ask for a return before they send anything. */
export const ONCE_BACK = 'Do this once the items are back: sellable ones go on sale again at once.'

/** Says what processing a return pays, and how, before it does. */
export function returnQuestion(
  preview: ReturnPreview,
  type: ProcessType,
  formatPrice: (amount: number) => string,
): ConfirmOptions {
  const {
    amount,
    providers,
    cash_refund,
    gift_card_refund,
    gift_card_code,
    is_posted,
    was_refunded,
    by_platform,
    refunded_before,
    is_online,
  } = preview
  // Starts with a space because it is appended to finished sentences; the refund's list, which
  // joins with spaces itself, trims it.
  const timing = is_online && is_posted ? ` ${ONCE_BACK}` : ''
  // Checked before the type: with the money already returned, neither credit nor a refund is
  // announced.
  if (was_refunded) {
    return {
      title: 'Take the goods back?',
      message: `The order was already refunded, so no money is paid.${timing}`,
      confirmLabel: 'Process return',
    }
  }
  // False when nothing was refunded before, which the refund's list filters out and the credit
  // message tests for.
  const earlierRefund =
    refunded_before > 0 &&
    `${formatPrice(refunded_before)} of the order was refunded earlier, without a return: if that was for these items, cancel and reject them.`
  if (type === 'store_credit') {
    return {
      title: `Issue ${formatPrice(amount)} of store credit?`,
      message: `The customer gets a balance instead of money. For the till to take it, put it on a gift card under Store credit afterwards. To set it off against an invoice, choose a refund instead.${timing}${earlierRefund ? ` ${earlierRefund}` : ''}`,
      confirmLabel: 'Issue store credit',
    }
  }
  const way = paymentMethodLabels(providers)
  // What neither a gift card nor cash covers. Of 500 with 380 from a gift card and 120 in cash
  // nothing is left, so that sentence is dropped. Rounding keeps a tiny floating-point remainder
  // from counting as money to send.
  const toSend = roundToCents(amount - gift_card_refund - cash_refund)
  const gift = formatPrice(gift_card_refund)
  // Staff read these in this order. A part that doesn't apply leaves false or an empty string,
  // which is filtered out before joining.
  const sentences = [
    cash_refund > 0 &&
      (is_online
        ? `${formatPrice(cash_refund)} has to be given or sent back afterwards, as it was paid in cash: this only books it.`
        : `Give the customer ${formatPrice(cash_refund)} in cash.`),
    toSend > 0 &&
      (by_platform
        ? `The operator of the platform sends ${formatPrice(toSend)} back through ${way}, so pay nothing out yourself.`
        : `${formatPrice(toSend)} has to be refunded through ${way} afterwards: this only books it.`),
    gift_card_refund > 0 &&
      (!is_posted
        ? `A gift card paid ${gift} of it: put that back onto the card by hand.`
        : gift_card_code
          ? `${gift} goes back onto gift card ${gift_card_code}.`
          : `${gift} goes onto a new gift card, as the one that paid it can't be used any more.`),
    timing.trim(),
    earlierRefund,
    !is_posted && 'Returns automation is off, so stock and books stay as they are.',
  ]
  // The title names the whole amount, and the sentences say how it is made up.
  return {
    title: `Refund ${formatPrice(amount)}?`,
    message: sentences.filter(Boolean).join(' '),
    confirmLabel: 'Refund',
  }
}

type Payout = Pick<
  ReturnPreview,
  'amount' | 'cash_refund' | 'gift_card_refund' | 'was_refunded' | 'by_platform' | 'is_online'
>

/** How a customer whom the sale doesn't name gets store credit: the store keeps what it would refund, for a gift card. */
export function unnamedCreditAdvice(
  { amount, cash_refund, gift_card_refund, was_refunded, by_platform, is_online }: Payout,
  formatPrice: (amount: number) => string,
): string | null {
  // What goes back onto a gift card is credit already.
  const kept = roundToCents(amount - gift_card_refund)
  // There is nothing for the store to keep if the whole amount goes back onto a gift card, was
  // refunded before, or is sent by the platform.
  if (kept <= 0 || was_refunded || by_platform) return null
  // True online, or when more is kept than was due in cash. In a shop, 500 with no cash refund is
  // listed, while 120 kept of 120 in cash isn't.
  const isListed = is_online || kept > cash_refund
  // Begins in lower case, so it reads as the rest of a sentence and not as one of its own.
  return `confirm this too, but keep the ${formatPrice(kept)}, add the customer under Customers, and have a manager make them a gift card for it, as one that was paid for.${
    isListed ? ' Then mark the refund as sent, or a colleague may pay it as well.' : ''
  }`
}
