/*
 * Shows one dispute and lets an operator move it through review or settle it with a remedy. The
 * row from the list is overlaid with a fresh read, and the combined object decides which details
 * and controls appear. A review step is sent straight away, while a remedy passes an amount check
 * and a confirmation first. Both mutations share the same follow-up: they refresh the dispute data
 * and close the drawer.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { formatAmount } from '@/foundation/money/format-amount'
import { capitalize, humanizeSnakeCase } from '@/foundation/text/words'
import { Button } from '@/ui/button'
import { DetailList } from '@/ui/detail-list'
import { Drawer } from '@/ui/drawer'
import { Field } from '@/ui/field'
import { NumberInput } from '@/ui/number-input'
import { toastError } from '@/ui/toast'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { ListSection } from '../list-section'
import { MarketplaceOrder } from '../orders/marketplace-order'
import { DisputeStatusBadge, resolutionOf } from './dispute-labels'
import {
  adjudicateDispute,
  type DisputeRemedy,
  type DisputeStatus,
  disputeStandingQuery,
  type MarketplaceDispute,
  setDisputeStatus,
} from './disputes-service'

/**
 * Any other status, such as resolved or cancelled, replaces the controls with a note that the
 * dispute is closed.
 */
const ACTIONABLE_DISPUTE_STATUSES = ['open', 'under_review', 'awaiting_buyer', 'awaiting_seller']

/**
 * The value open is not among the steps, so this drawer cannot send a dispute back to it.
 */
const REVIEW_STEPS: [DisputeStatus, string][] = [
  ['under_review', 'Under review'],
  ['awaiting_buyer', 'Await buyer'],
  ['awaiting_seller', 'Await seller'],
]

/**
 * The order here is the order of the buttons. Store credit is listed, but its button is always
 * disabled below.
 */
const REMEDIES: [DisputeRemedy, string][] = [
  ['refund', 'Refund buyer'],
  ['store_credit', 'Store credit'],
  ['penalty', 'Penalty merchant'],
  ['release_to_seller', 'Release to seller'],
]
/** What an escrow holds goes to the buyer, to the supplier, or a part to each. */
const ESCROW_REMEDIES = REMEDIES.filter(([remedy]) => remedy === 'refund' || remedy === 'release_to_seller')

export function DisputeResolutionDrawer({
  dispute: listed,
  onClose,
}: {
  dispute: MarketplaceDispute
  onClose: () => void
}) {
  const standingQuery = disputeStandingQuery(listed.id)
  // The later spread wins, so a fresh status or resolution replaces the listed one. Until the read
  // finishes, or if it finds no row, nothing is spread and the listed values stand. Fields that
  // only the list supplies survive the overlay.
  const dispute = { ...listed, ...useQuery(standingQuery).data }
  const [typedAmount, setTypedAmount] = useState<number | null>(null)
  const { confirm, dialog } = useConfirmDialog()
  // The first key is a prefix of every status tab's list. The standing query is keyed under the
  // singular "dispute", which that prefix does not match, so it has to be named as well.
  const afterwards = { invalidates: [['operator', 'disputes'], standingQuery.queryKey], onClose }
  const review = useAppMutation({
    mutationFn: (status: DisputeStatus) => setDisputeStatus(dispute.id, status),
    successToast: (_, status) => `Marked ${humanizeSnakeCase(status)}`,
    errorToast: 'Could not update',
    ...afterwards,
  })
  const resolve = useAppMutation({
    mutationFn: ({ remedy, amount }: { remedy: DisputeRemedy; amount?: number }) =>
      adjudicateDispute(dispute.id, remedy, amount),
    // A decision in the result means the remedy is recorded but not yet carried out, so the toast
    // must not claim that it was applied. Without one, the remedy has taken effect.
    successToast: ({ decision }, { remedy }) =>
      decision
        ? {
            title: `Resolution recorded: ${humanizeSnakeCase(remedy)}`,
            description:
              'The payment processor has not confirmed it yet. We keep trying, and will mail you when it has.',
          }
        : `Resolution applied: ${humanizeSnakeCase(remedy)}`,
    errorToast: 'Could not apply resolution',
    ...afterwards,
  })
  // An escrow id separates the two kinds of dispute. It selects the shorter remedy list, the field
  // label and help text, and the buyer and supplier details; a marketplace order is shown through
  // its order_id instead.
  const isEscrow = Boolean(dispute.sourcing_escrow_id)
  // Either mutation disables all action buttons, so a status change and a remedy cannot be started
  // side by side from this drawer.
  const isBusy = review.isPending || resolve.isPending

  async function apply(remedy: DisputeRemedy) {
    // Releasing to the seller carries no amount, and whatever is typed in the field is ignored.
    // For the other remedies an empty field counts as 0, which the next check refuses.
    const amount = remedy === 'release_to_seller' ? undefined : (typedAmount ?? 0)
    // The smallest accepted amount is 0.01. An undefined amount skips the check, since a release
    // has nothing to measure. Returning here ends the attempt before the operator is asked to
    // confirm.
    if (amount !== undefined && amount < 0.01) return toastError('Enter a valid amount')
    // Only a refund on a marketplace order gets this warning; an escrow refund pays the buyer out
    // of the money held.
    const note =
      remedy === 'refund' && !isEscrow
        ? ' It sends the buyer no money: what the platform took is then listed under “Refunds to send”.'
        : ''
    // The amount part is left out when there is none, so a release asks only about the remedy.
    const message = `Apply "${humanizeSnakeCase(remedy)}"${amount ? ` for ${formatAmount(amount, dispute.currency)}` : ''}?${note}`
    // The mutation uses the same remedy and amount that the message was built from, so what the
    // operator confirms is what is sent.
    if (
      await confirm({
        title: 'Apply resolution?',
        message,
        confirmLabel: 'Apply',
        tone: 'danger',
        undo: null,
      })
    )
      resolve.mutate({ remedy, amount })
  }

  return (
    <Drawer title="Dispute" onClose={onClose} bodyClassName="flex flex-col gap-6">
      <DetailList
        items={[
          { label: 'Reason', value: capitalize(humanizeSnakeCase(dispute.reason)) },
          { label: 'Type', value: isEscrow ? 'Sourcing escrow' : 'Marketplace order' },
          ...(isEscrow
            ? [
                { label: 'Order', value: dispute.order_number ?? '—' },
                { label: 'Buyer', value: dispute.buyer_name ?? '—' },
                { label: 'Supplier', value: dispute.merchant_name ?? '—' },
                { label: 'Total', value: formatAmount(dispute.total ?? 0, dispute.currency) },
              ]
            : []),
          { label: 'Status', value: <DisputeStatusBadge status={dispute.status} /> },
          ...(dispute.resolution ? [{ label: 'Resolution', value: resolutionOf(dispute) }] : []),
        ]}
      />
      {dispute.description && (
        <p className="whitespace-pre-wrap break-words rounded-lg bg-canvas p-3 text-ink text-sm">
          {dispute.description}
        </p>
      )}
      {dispute.order_id && (
        <ListSection title="Order">
          <MarketplaceOrder orderId={dispute.order_id} />
        </ListSection>
      )}
      {ACTIONABLE_DISPUTE_STATUSES.includes(dispute.status) ? (
        <>
          <ListSection title="Review status">
            <div className="flex flex-wrap gap-2">
              {REVIEW_STEPS.map(([status, label]) => (
                <Button key={status} size="sm" disabled={isBusy} onClick={() => review.mutate(status)}>
                  {label}
                </Button>
              ))}
            </div>
          </ListSection>
          <ListSection title="Resolve (pick by severity)">
            <Field label={isEscrow ? 'Amount (for refund)' : 'Amount (for refund / penalty)'}>
              <NumberInput
                value={typedAmount}
                onValueChange={setTypedAmount}
                min={0}
                digits={2}
                step={0.01}
                placeholder="0.00"
              />
            </Field>
            <div className="my-3 grid grid-cols-2 gap-2">
              {(isEscrow ? ESCROW_REMEDIES : REMEDIES).map(([remedy, label]) => (
                <Button
                  key={remedy}
                  disabled={isBusy || remedy === 'store_credit'}
                  onClick={() => apply(remedy)}
                >
                  {label}
                </Button>
              ))}
            </div>
            <p className="text-ink-soft text-xs">
              {isEscrow
                ? 'Refund gives the buyer back the amount above, and the supplier the rest.'
                : "Refund reverses the merchant's transfer. Store credit can't be given: no online checkout takes it. Penalty docks the merchant's payout."}{' '}
              Release-to-seller closes the dispute in the seller's favour.
            </p>
          </ListSection>
        </>
      ) : (
        <p className="text-ink-soft text-sm">This dispute is closed ({humanizeSnakeCase(dispute.status)}).</p>
      )}
      {dialog}
    </Drawer>
  )
}
