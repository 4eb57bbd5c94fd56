/*
 * Offers the accepting and withdrawing of a sent quote and the declining of a request, each
 * through its own mutation. Accepting runs at once, while the other two first ask through the one
 * shared dialog, which the caller has to render. The buyer accounts passed in serve only the
 * wording of those questions: the buyer's name and whether a mail is announced.
 */
import { useCurrency } from '@/foundation/money/use-currency'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { type B2BBuyerAccount, namesOf } from '@/services/wholesale/buyers-service'
import {
  acceptWholesaleQuote,
  type B2BQuote,
  declineWholesaleRfq,
  withdrawWholesaleQuote,
} from '@/services/wholesale/orders-service'
import { WHOLESALE_KEY } from '@/services/wholesale/wholesale-scope'
import { failureToast } from '@/shared/wholesale/failure-toast'
import { Button } from '@/ui/button'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { TakeBackButton } from './take-back-button'

/** The buttons of a quote, what declines a request, and the questions that they ask. */
export function useQuoteActions(accounts: B2BBuyerAccount[]) {
  const { formatPrice } = useCurrency()
  const { confirm, dialog } = useConfirmDialog()
  const accepting = useStoreMutation({
    mutationFn: acceptWholesaleQuote,
    invalidates: [WHOLESALE_KEY],
    // Accepting a quote that was accepted before also counts as a success; only the title differs,
    // and the order number is shown in both cases.
    successToast: ({ already_accepted, po_number }) => ({
      title: already_accepted ? 'Quote already accepted' : 'Quote accepted — purchase order created',
      description: po_number,
    }),
    errorToast: failureToast('Could not accept quote'),
  })
  const withdrawing = useStoreMutation({
    mutationFn: withdrawWholesaleQuote,
    invalidates: [WHOLESALE_KEY],
    successToast: 'Quote withdrawn',
    errorToast: failureToast('Could not withdraw quote'),
  })

  const declining = useStoreMutation({
    mutationFn: declineWholesaleRfq,
    invalidates: [WHOLESALE_KEY],
    successToast: 'Request declined',
    errorToast: failureToast('Could not decline request'),
  })
  // An unknown account, a missing customer and a blank address all give a falsy value, so the
  // question then promises no email.
  const emailOf = (accountId: string) => accounts.find(({ id }) => id === accountId)?.customers?.email?.trim()

  async function askToDecline(request: { id: string; buyer_account_id: string }) {
    const isMeant = await confirm({
      title: `Decline the request from ${namesOf(accounts)(request.buyer_account_id)}?`,
      message: `It leaves the list without a quote.${emailOf(request.buyer_account_id) ? ' The buyer is told by email.' : ''}`,
      confirmLabel: 'Decline request',
      tone: 'danger',
      undo: null,
    })
    if (isMeant) declining.mutate(request.id)
  }

  async function askToWithdraw({ id, total, rfq_id, buyer_account_id }: B2BQuote) {
    // Parts that don't apply are falsy and get filtered out before joining. A quote without an
    // email address or a request leaves just the first sentence.
    const message = [
      'It can no longer be accepted.',
      emailOf(buyer_account_id) && 'The buyer is told by email.',
      rfq_id && 'The request that it answers is open again, so you can quote it anew.',
    ]
    const isMeant = await confirm({
      title: `Withdraw the quote for ${formatPrice(total)}?`,
      message: message.filter(Boolean).join(' '),
      confirmLabel: 'Withdraw quote',
      tone: 'danger',
      undo: null,
    })
    if (isMeant) withdrawing.mutate(id)
  }

  function actionsOf(quote: B2BQuote) {
    // Only a sent quote can still be acted on. An accepted one says so, and any other status shows
    // a dash.
    if (quote.status !== 'sent') {
      return <span className="text-ink-faint text-sm">{quote.status === 'accepted' ? 'Accepted' : '—'}</span>
    }
    const isAccepting = accepting.pendingInput === quote.id
    // Either action blocks both buttons of this quote, so it can't be withdrawn from here while
    // its acceptance is under way.
    const isBusy = isAccepting || withdrawing.pendingInput === quote.id
    return (
      <>
        <Button size="sm" disabled={isBusy} onClick={() => accepting.mutate(quote.id)}>
          {isAccepting ? 'Accepting…' : 'Accept → PO'}
        </Button>
        <TakeBackButton disabled={isBusy} onClick={() => askToWithdraw(quote)}>
          Withdraw
        </TakeBackButton>
      </>
    )
  }

  // The request buttons are drawn by the caller, which can tell from decliningId which request is
  // being declined.
  return { actionsOf, askToDecline, decliningId: declining.pendingInput, dialog }
}
