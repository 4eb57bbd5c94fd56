/*
 * Lists credit limit changes that wait for a second person and lets a permitted user approve or
 * turn them down. The page passes in the pending changes and a name lookup; a click goes through
 * decide, which asks for confirmation and then starts the mutation. Success invalidates the
 * wholesale queries, and a failure refetches the buyers query, so the list follows the stored
 * state either way. The checks made here decide what is offered, while the refusal texts cover the
 * case where the service still says no.
 */
import { useQuery } from '@tanstack/react-query'
import { PERMISSIONS } from '@/foundation/auth/permissions'
import { useAuth } from '@/foundation/auth/use-auth'
import { usePermissions } from '@/foundation/auth/use-permissions'
import { useCurrency } from '@/foundation/money/use-currency'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import {
  type B2BCreditLimitChange,
  buyersQuery,
  confirmCreditLimitChange,
} from '@/services/wholesale/buyers-service'
import { WHOLESALE_KEY } from '@/services/wholesale/wholesale-scope'
import { failureToast } from '@/shared/wholesale/failure-toast'
import { Button } from '@/ui/button'
import { Card } from '@/ui/card'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'

/**
 * The first two refusals match the two conditions of mayDecide. The third covers a list that has
 * gone stale, where a change still shown here was settled in the meantime.
 */
const REFUSALS = {
  second_approver_required: 'You asked for this change yourself, so somebody else has to agree to it.',
  credit_approval_required:
    'You need permission to approve credit changes. An administrator or the owner can.',
  change_not_pending: 'Somebody has already dealt with this one.',
}

export function CreditLimitApprovalsPanel({
  pending,
  buyerName,
}: {
  pending: B2BCreditLimitChange[]
  buyerName: (accountId: string) => string
}) {
  const { formatPrice } = useCurrency()
  const { user } = useAuth()
  const { hasPermission } = usePermissions()
  const { confirm, dialog } = useConfirmDialog()
  // With enabled set to false this observer starts no request by itself; it is here for refetch,
  // which works regardless. It shares the cache entry of the buyers page, so the result reaches
  // the page and comes back as a new pending prop.
  const { refetch } = useQuery({ ...buyersQuery(useStoreId()), enabled: false })
  const deciding = useStoreMutation({
    mutationFn: (storeId, change: B2BCreditLimitChange & { approve: boolean }) =>
      confirmCreditLimitChange(storeId, change),
    invalidates: [WHOLESALE_KEY],
    // The input of the mutation is the whole change plus approve, so the toast can name the buyer
    // and the new limit without looking the change up again.
    successToast: (_, change) =>
      change.approve
        ? {
            title: 'Credit limit approved',
            description: `${buyerName(change.buyer_account_id)} can now order up to ${formatPrice(change.new_limit)}.`,
          }
        : 'Change turned down',
    errorToast: failureToast('Not changed', REFUSALS),
    // A refusal may mean that the change is no longer pending, so the list is loaded afresh
    // instead of offering the same buttons again.
    onError: () => refetch(),
  })
  // Waits for the answer in the dialog before anything is sent; a refusal there ends the matter
  // without a request. The dialog element has to stay rendered in the card below for the question
  // to appear.
  async function decide(change: B2BCreditLimitChange, approve: boolean) {
    const name = buyerName(change.buyer_account_id)
    const isSure = await confirm(
      approve
        ? {
            title: `Approve ${name}'s new limit?`,
            message: `Their credit limit becomes ${formatPrice(change.new_limit)}, up from ${formatPrice(change.previous_limit)}. They can order against it straight away.`,
            confirmLabel: 'Approve',
            tone: 'primary',
          }
        : {
            title: `Turn down the change for ${name}?`,
            message: 'The limit stays as it is.',
            confirmLabel: 'Turn down',
            tone: 'danger',
            undo: 'Whoever asked can raise it again if they still want to.',
          },
    )
    if (isSure) deciding.mutate({ ...change, approve })
  }
  // Has to come after the hooks above, since React needs the same hooks on each render, whether or
  // not anything is pending.
  if (pending.length === 0) return null
  // Both conditions have to hold: somebody else asked for the change, and the user has the
  // permission. The row below tells the two failures apart to explain why there are no buttons.
  const mayDecide = (change: B2BCreditLimitChange) =>
    change.requested_by !== user?.id && hasPermission(PERMISSIONS.MANAGE_SETTINGS)
  // Counts the changes this user may decide on, not those they asked for.
  const ownCount = pending.filter(mayDecide).length
  // With three pending and two for this user to decide, the title says "2 credit limits are
  // waiting on you". With none to decide, the zero falls through to the full count and it says "3
  // credit limits are waiting for a colleague".
  const count = ownCount || pending.length
  return (
    <Card
      title={`${count === 1 ? 'A credit limit is' : `${count} credit limits are`} waiting ${ownCount ? 'on you' : 'for a colleague'}`}
      description="These are above the amount your store asks a second person to agree to. Nobody can approve a change they asked for themselves."
    >
      {pending.map((change) => (
        <div key={change.id} className="flex flex-wrap items-center gap-2 py-1.5 text-sm">
          <span className="font-medium">{buyerName(change.buyer_account_id)}</span>
          <span className="tabular-nums">{`${formatPrice(change.previous_limit)} → ${formatPrice(change.new_limit)}`}</span>
          <span className="flex-1 text-ink-faint">{change.reason}</span>
          {mayDecide(change) ? (
            <>
              <Button
                size="sm"
                disabled={deciding.pendingInput?.id === change.id}
                onClick={() => decide(change, true)}
              >
                Approve
              </Button>
              <Button
                size="sm"
                disabled={deciding.pendingInput?.id === change.id}
                onClick={() => decide(change, false)}
              >
                Turn down
              </Button>
            </>
          ) : (
            <span className="text-ink-faint">
              {change.requested_by === user?.id
                ? 'You asked for this, so somebody else decides'
                : 'An administrator or the owner decides'}
            </span>
          )}
        </div>
      ))}
      {dialog}
    </Card>
  )
}
