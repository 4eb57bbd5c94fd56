/*
 * Lets a customer accept an offer of store credit or ask for a refund instead, identified by
 * nothing but the token in the address. The offer is loaded by a query and answered by a mutation,
 * and whichever result is newer decides what is shown. An invalid link, loading, a failed load and
 * the two settled answers each return early, so the buttons at the end are reached only with an
 * offer still open to an answer.
 */
import { useQuery } from '@tanstack/react-query'
import { useSearchParams } from 'react-router'
import { EdgeFunctionError } from '@/foundation/backend/edge-functions'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { AuthLayout } from '@/shared/sign-in/auth-layout'
import { Button } from '@/ui/button'
import { Notice } from '@/ui/notice'
import { Spinner } from '@/ui/spinner'
import { creditOfferQuery, type OfferAnswer, openCreditOffer } from './store-credits-service'

/**
 * False for no error and for errors of other kinds, so a lost connection is not taken for a bad
 * link.
 */
const hasCode = (error: unknown, code: string) => error instanceof EdgeFunctionError && error.code === code

/** Where the link in a credit offer's mail leads. It needs no sign-in. */
export default function CreditOfferPage() {
  const token = useSearchParams()[0].get('token') ?? ''
  // Without a token there is nothing to ask for, so no request is sent.
  const query = useQuery({ ...creditOfferQuery(token), enabled: token !== '' })
  // Failures are shown in the notice above the buttons, which stays in view, so the toast is
  // turned off.
  const answer = useAppMutation({
    mutationFn: (choice: OfferAnswer) => openCreditOffer(token, choice),
    errorToast: false,
  })
  // The answer's result wins over the loaded offer, so its new status switches the page without
  // loading again.
  const offer = answer.data ?? query.data
  const page = { documentTitle: 'Store credit', eyebrow: offer?.storeName }

  // Must come before the loading branch: with an empty token the query never starts, and the
  // spinner would turn for ever. An answer refused for its token ends here as well.
  if (!token || hasCode(query.error ?? answer.error, 'invalid_token'))
    return (
      <AuthLayout
        {...page}
        title="This link is not valid"
        subtitle="The offer may have been withdrawn. Open the link in your email again, or contact the store."
      />
    )
  if (!offer) {
    return (
      <AuthLayout {...page} title={query.isError ? 'Could not load your offer' : 'Loading your offer…'}>
        {query.isError ? <Button onClick={() => query.refetch()}>Try again</Button> : <Spinner />}
      </AuthLayout>
    )
  }
  const { storeName, returnNumber, amount, status } = offer
  if (status === 'accepted')
    return (
      <AuthLayout
        {...page}
        title="Store credit accepted"
        subtitle={`You have ${amount} of store credit with ${storeName} for return ${returnNumber}. To spend it in the shop, ask for it on a gift card.`}
      />
    )
  if (status === 'refund_requested')
    return (
      <AuthLayout
        {...page}
        title="Refund requested"
        subtitle={`${storeName} will arrange the refund for return ${returnNumber}.`}
      />
    )

  // The pressed button alone shows as busy, but both are disabled until the reply is in, so
  // accepting and asking for a refund can't be sent side by side.
  const choice = (value: OfferAnswer) => ({
    size: 'lg' as const,
    busy: answer.pendingInput === value,
    disabled: answer.isPending,
    onClick: () => answer.mutate(value),
  })
  return (
    <AuthLayout
      {...page}
      title={`${amount} of store credit`}
      subtitle={`${storeName} offers you this for return ${returnNumber}, to spend in its shop but not online. Accept it, or request a refund instead. Your answer is final.`}
    >
      <div className="flex flex-col gap-3">
        {answer.error && (
          <Notice tone="danger">
            {hasCode(answer.error, 'conflict')
              ? 'This offer can no longer be accepted. Please contact the store.'
              : 'Your answer could not be sent. Please try again.'}
          </Notice>
        )}
        <Button variant="primary" {...choice('accept')}>
          Accept store credit
        </Button>
        <Button {...choice('refund')}>Request a refund</Button>
      </div>
    </AuthLayout>
  )
}
