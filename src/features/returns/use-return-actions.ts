/*
 * Gathers the changes that can be made to a whole return: approve, process, exchange, offer credit
 * and delete. Each is a store mutation that pairs a service call with the data to refresh and the
 * messages to show. Processing and exchanging settle goods and money, so they refresh a wider
 * shared set than the others. The success messages are built from what the server reports, because
 * staff may still have money to hand over afterwards.
 */
import { getErrorMessage } from '@/foundation/backend/backend-errors'
import { useCurrency } from '@/foundation/money/use-currency'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { paymentMethodLabels } from '@/shared/receipts/receipt-rules'
import { refusalText } from '@/shared/wholesale/failure-toast'
import {
  approveReturn,
  type ExchangeReplacement,
  offerStoreCredit,
  type ProcessType,
  processExchange,
  processReturn,
} from './return-decisions-service'
import { deletePendingReturn } from './returns-service'

const NOTIFIED = 'The customer has been notified.'

/**
 * Shared by processing and exchanging, which can touch stock, sales, refunds, credits and gift
 * cards. A new screen that shows such results needs its key added here, or it may go on showing
 * old data.
 */
const SETTLED = [
  ['returns'],
  ['refunds'],
  ['store-credits'],
  ['products'],
  ['variant-units'],
  ['sales'],
  ['gift-cards'],
]

/**
 * Drops false and empty sentences before joining, so callers can write `condition && sentence`.
 * With `isNotified` false, the approval toast keeps just the sentence on what can be done next,
 * without a stray space.
 */
const success = (title: string, ...sentences: (string | false)[]) =>
  ({ title, description: sentences.filter(Boolean).join(' '), variant: 'success' }) as const

/**
 * Gives false for an empty list, which `success` then leaves out.
 */
const notForSale = (goods: string[]) =>
  goods.length > 0 &&
  `Not for sale again yet: ${goods.join(', ')}. Under Inventory, restore it if you have deleted it, or else add it.`

/**
 * `amount` goes to the server with the request. `isSentByPlatform` does not; it only shapes the
 * success message.
 */
interface Processing {
  id: string
  type: ProcessType
  amount: number
  /** Its account took the payment. */
  isSentByPlatform: boolean
}

/** What can be done to a whole return, from the list or from its review. */
export function useReturnActions() {
  // The amounts in the messages below go through this, so they read in the form the store uses.
  const { formatPrice } = useCurrency()

  const approve = useStoreMutation({
    mutationFn: approveReturn,
    invalidates: [['returns']],
    successToast: ({ isNotified }) =>
      success('Return approved', isNotified && NOTIFIED, 'You can now process the refund or store credit.'),
    errorToast: 'Could not approve return',
  })

  const process = useStoreMutation({
    // Sends the amount along with the type. `useReturnProcessing` fills it from the preview the
    // user has just confirmed.
    mutationFn: (storeId, { id, type, amount }: Processing) => processReturn(storeId, id, type, amount),
    invalidates: SETTLED,
    // The title takes the first case that fits: already refunded, store credit, money staff must
    // send, then a plain refund. With `to_send` 20, providers ['cash'] and no platform payment, it
    // tells staff to give or send 20 to the customer. The same refund sent by the platform is
    // titled "Refund processed", and a sentence says who sends the money. The gift card, cash and
    // stock sentences are judged separately, so several can appear together.
    successToast: (
      {
        restocked_items,
        not_for_sale,
        refund_amount,
        gift_card_refund,
        gift_card_code,
        to_send,
        cash_refund,
        providers,
        is_posted,
        was_refunded,
        isNotified,
      },
      { type, isSentByPlatform },
    ) =>
      success(
        was_refunded
          ? 'Return closed'
          : type === 'store_credit'
            ? 'Store credit issued'
            : to_send > 0 && !isSentByPlatform
              ? providers.includes('cash')
                ? `Now give or send the customer ${formatPrice(to_send)}`
                : `Now refund ${formatPrice(to_send)} through ${paymentMethodLabels(providers)}`
              : 'Refund processed',
        `${restocked_items} item(s) restocked${refund_amount ? ` · ${formatPrice(refund_amount)}` : ''}.`,
        to_send > 0 && isSentByPlatform && 'The operator of the platform sends the money back.',
        notForSale(not_for_sale),
        to_send > 0 && cash_refund > 0 && `Give the customer ${formatPrice(cash_refund)} in cash.`,
        was_refunded && 'The order was already refunded, so nothing more is owed.',
        gift_card_code !== null &&
          `${formatPrice(gift_card_refund)} of it went onto gift card ${gift_card_code}.`,
        !is_posted && 'Returns automation is off, so stock and books were not changed.',
        isNotified && NOTIFIED,
      ),
    errorToast: 'Could not process return',
  })

  // One return can be exchanged for several replacement lines, which go to the server in a single
  // call.
  const exchange = useStoreMutation({
    mutationFn: (storeId, { id, lines }: { id: string; lines: ExchangeReplacement[] }) =>
      processExchange(storeId, id, lines),
    invalidates: SETTLED,
    // With `restocked_items` at 0 the text speaks only of the replacement sale, so staff are not
    // told that goods went back into stock.
    successToast: ({ restocked_items, not_for_sale, isNotified }) =>
      success(
        'Exchange confirmed',
        restocked_items > 0
          ? 'The returned item was restocked and a replacement sale was created.'
          : 'A replacement sale was created.',
        'Unless the customer is with you, send it now: the return names it.',
        notForSale(not_for_sale),
        isNotified && NOTIFIED,
      ),
    // The even-swap hint is the fallback given to `getErrorMessage`, and `refusalText` then turns
    // the result into the description.
    errorToast: (error) => ({
      title: 'Could not process exchange',
      description: refusalText(getErrorMessage(error, 'Even-swap only — try matching the value.')),
    }),
  })

  // Refreshes the returns alone, since this records an offer and the customer has still to answer
  // it.
  const offerCredit = useStoreMutation({
    mutationFn: (storeId, { id, amount }: { id: string; amount: number }) =>
      offerStoreCredit(storeId, id, amount),
    invalidates: [['returns']],
    // An unsent email still counts as success: the offer stands, and the text says that sending
    // will be tried again.
    successToast: ({ isNotified }) =>
      success(
        'Store credit offered',
        isNotified
          ? 'The customer has been emailed a link to accept the credit or request a refund.'
          : 'The email could not be sent yet. It will be retried automatically.',
      ),
    errorToast: 'Could not offer store credit',
  })

  const remove = useStoreMutation({
    mutationFn: deletePendingReturn,
    invalidates: [['returns']],
    successToast: 'Return deleted',
    errorToast: 'Could not delete return',
  })

  return { approve, process, exchange, offerCredit, remove }
}
