/*
 * Shows the refunds of one return or order and lets staff with the permission note which of them
 * they have sent. `RefundList` loads them with a query and draws each as a plain line once sent,
 * or else as a warning, for which `whoSends` words who must pay and how. The buttons share one
 * mutation, which only records the state: the money itself moves elsewhere. After a change the
 * refunds, returns and online orders are loaded anew.
 */
import { useQuery } from '@tanstack/react-query'
import { usePermissions } from '@/foundation/auth/use-permissions'
import { formatStoreDate } from '@/foundation/locale/dates'
import { getCurrencySymbol } from '@/foundation/money/currencies'
import { formatMoney } from '@/foundation/money/money'
import { useCurrency } from '@/foundation/money/use-currency'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import {
  markRefundSent,
  type Refund,
  type RefundOwner,
  refundsQuery,
} from '@/services/payments/refunds-service'
import { QueryState } from '@/shared/lists/query-state'
import { paymentMethodLabel } from '@/shared/receipts/receipt-rules'
import { Button } from '@/ui/button'
import { ListRowsSkeleton } from '@/ui/list-rows-skeleton'
import { Notice } from '@/ui/notice'

interface RefundListProps {
  /**
   * Decides which refunds the query loads.
   */
  owner: RefundOwner
  /** The customer stands at the till, which can pay what the provider doesn't send. */
  isTillSale?: boolean
  /** The code of the one that got its share of the refund back. */
  giftCard?: string | null
}

/** The amount to type at the provider, where that doesn't count in the store's currency. */
function asCharged({ charged, charged_currency: code }: Refund): string {
  // Without a charged amount or its currency there is nothing to add. The result begins with a
  // space because it is put right behind another sentence.
  if (charged === null || !code) return ''
  const amount = formatMoney(charged, { code, symbol: getCurrencySymbol(code) }, { showCode: true })
  return ` The payment was made in ${code}, so send ${amount} there.`
}

/**
 * Ignores case, so "Cash" and "cash" count alike.
 */
const isCash = ({ provider }: Refund) => provider.toLowerCase() === 'cash'

/**
 * The order of the cases matters: cash comes first, whatever `by_platform` says, then refunds by
 * the platform, and what is left is for staff to send through the provider.
 */
function whoSends(refund: Refund, { isTillSale, giftCard }: RefundListProps): string {
  const { provider, by_platform } = refund
  if (isCash(refund))
    return 'They paid in cash: give it back yourself, or send it by a bank or mobile money transfer, as it is only booked here.'
  const way = paymentMethodLabel(provider)
  if (by_platform)
    return `The operator of the platform, whose account took the payment, refunds it through ${way}.`
  // Both notes begin with a space and are empty where they don't apply, so the text can join them
  // without a check.
  const cardNote = giftCard
    ? ` Unless the goods came back, also lower the value of gift card ${giftCard} by what this return put onto it.`
    : ''
  const offInvoice = isTillSale
    ? ' If the customer takes it off an invoice, leave that invoice’s prices as they are, record its whole total as paid, and mark this as sent.'
    : ''
  return `Refund it through ${way}: it is booked here, but not sent.${asCharged(refund)} If the customer’s bank has already taken the money back from you, send nothing and mark it as sent.${offInvoice}${cardNote}`
}

/** The money that a return or an order gives back: what staff still have to send, and what they have sent. */
export function RefundList(props: RefundListProps) {
  const { owner, isTillSale } = props
  const { formatPrice } = useCurrency()
  const timeZone = useStoreTimezone()
  const query = useQuery(refundsQuery(useStoreId(), owner))
  // Returns and online orders are refreshed along with the refunds, so that views built on those
  // queries don't keep the old state.
  const mark = useStoreMutation({
    mutationFn: markRefundSent,
    invalidates: [['refunds'], ['returns'], ['online-orders']],
    errorToast: 'Could not save this',
  })
  const mayMark = usePermissions().mayDo('send_refunds')
  // Gives no button without the permission or where the platform sends the refund. `isSent` is the
  // state to be saved, not the present one; `instead` names a way of paying other than the
  // refund's usual one.
  const button = (
    { id, by_platform }: Refund,
    label: string,
    isSent: boolean,
    instead?: 'cash' | 'transfer',
  ) =>
    mayMark &&
    !by_platform && (
      <Button
        data-deliberate
        size="sm"
        variant={isSent ? 'secondary' : 'ghost'}
        busy={mark.pendingInput?.id === id && mark.pendingInput.instead === instead}
        disabled={mark.isPending}
        onClick={() => mark.mutate({ id, isSent, instead })}
      >
        {label}
      </Button>
    )

  // An empty list shows nothing at all. While loading or after an error `data` is undefined, so
  // those cases go on to `QueryState`.
  if (query.data?.length === 0) return null
  return (
    <QueryState query={query} loading={<ListRowsSkeleton rows={1} />} errorTitle="Could not load the refunds">
      {(refunds) => (
        <div className="flex flex-col gap-2">
          {refunds.map((refund) => {
            const { id, amount, provider, reference, sent_at, sent_by, in_cash, by_transfer } = refund
            // Used only for refunds that are already sent; `whoSends` looks up the label itself
            // for open ones.
            const way = paymentMethodLabel(provider)
            // Handed over at the till.
            if (isCash(refund) && sent_at && !sent_by)
              return <p key={id}>{`${formatPrice(amount)} given back in cash`}</p>
            // The way actually used wins over the provider: a card refund noted as paid in cash
            // reads "given back in cash", and a cash one sent by transfer reads "sent by
            // transfer". The button takes the note back by saving `isSent` as false.
            if (sent_at) {
              return (
                <div key={id} className="flex items-center justify-between gap-3">
                  <p>
                    {`${formatPrice(amount)} ${by_transfer ? 'sent by transfer' : in_cash || isCash(refund) ? 'given back in cash' : `sent back through ${way}`} on ${formatStoreDate(sent_at, timeZone)}`}
                    {sent_by && `, noted by ${sent_by}`}
                  </p>
                  {button(refund, 'Not sent yet', false)}
                </div>
              )
            }
            // An open refund can show two buttons: for cash, "Sent by transfer" and "Given in
            // cash"; for another provider at the till, "Paid in cash" and "Mark as sent". They
            // share one id, which is why the busy mark compares `instead` too.
            return (
              <Notice
                key={id}
                tone="warning"
                title={`${formatPrice(amount)} still has to be sent to the customer`}
                action={
                  <>
                    {isTillSale && !isCash(refund) && button(refund, 'Paid in cash', true, 'cash')}
                    {isCash(refund) && button(refund, 'Sent by transfer', true, 'transfer')}
                    {button(refund, isCash(refund) ? 'Given in cash' : 'Mark as sent', true)}
                  </>
                }
              >
                {whoSends(refund, props)}
                {reference && (
                  <>
                    {' Payment reference: '}
                    <span className="wrap-anywhere font-mono">{reference}</span>
                  </>
                )}
              </Notice>
            )
          })}
        </div>
      )}
    </QueryState>
  )
}
