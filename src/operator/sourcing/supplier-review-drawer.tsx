/*
 * Shows one supplier's details and documents and lets an operator decide on its standing. The
 * current tier settles which decisions are offered, and the chosen one is sent together with the
 * notes typed in the drawer. Suspending asks for confirmation first; the other decisions are sent
 * straight away.
 */
import { useState } from 'react'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { humanizeSnakeCase } from '@/foundation/text/words'
import { Button } from '@/ui/button'
import { DetailList } from '@/ui/detail-list'
import { DraftDialog } from '@/ui/draft-dialog'
import { Field } from '@/ui/field'
import { Textarea } from '@/ui/textarea'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { ListSection } from '../list-section'
import { reviewSourcingSupplier, type SourcingSupplier, type SupplierDecision } from './sourcing-service'
import { describeTier, TierBadge } from './tier-badge'

/**
 * Looked up by decision for the button and for the success toast, so each `SupplierDecision` needs
 * an entry here.
 */
const DECISIONS = {
  suspend: { label: 'Suspend', done: 'suspended', variant: 'danger' },
  reject: { label: 'Reject', done: 'rejected', variant: 'secondary' },
  approve: { label: 'Approve (verified)', done: 'approved', variant: 'primary' },
  reinstate: { label: 'Reinstate', done: 'reinstated', variant: 'primary' },
} as const

export function SupplierReviewDrawer({
  supplier,
  onClose,
}: {
  supplier: SourcingSupplier
  onClose: () => void
}) {
  const [notes, setNotes] = useState('')
  const { confirm, dialog } = useConfirmDialog()
  // The invalidated key leaves out the tier, because a decision can move a supplier from one tab
  // to another and the “all” tab shows it as well.
  const review = useAppMutation({
    mutationFn: (decision: SupplierDecision) => reviewSourcingSupplier(supplier.id, decision, notes),
    invalidates: [['operator', 'sourcing-suppliers']],
    // The tier in the message is the one the backend returned, not one worked out from the
    // decision.
    successToast: ({ verification_tier }, decision) => ({
      title: `Supplier ${DECISIONS[decision].done}`,
      description: `Tier: ${describeTier(verification_tier)?.label}`,
      variant: 'success',
    }),
    errorToast: 'Could not update supplier',
    onClose,
  })
  // A suspended supplier can only be reinstated, and reinstating is offered in no other tier. The
  // order here is the order of the buttons.
  const offeredDecisions: SupplierDecision[] =
    supplier.verification_tier === 'suspended' ? ['reinstate'] : ['suspend', 'reject', 'approve']
  // Pairs of document name and address. A supplier with null here gets an empty list and the “No
  // documents uploaded.” line.
  const documents = Object.entries(supplier.kyb_documents ?? {})

  // The check for “suspend” comes first and short-circuits: for “approve” it is already true, so
  // `confirm` is never called and the review starts at once. For “suspend” the review starts only
  // if the dialog is accepted.
  async function decide(decision: SupplierDecision) {
    const message = `The listings of ${supplier.display_name} will be hidden.`
    if (
      decision !== 'suspend' ||
      (await confirm({
        title: 'Suspend supplier?',
        message,
        confirmLabel: 'Suspend',
        tone: 'danger',
        undo: 'You can reinstate them.',
      }))
    )
      review.mutate(decision)
  }

  // A document becomes a link only if its address starts with http or https; any other value, such
  // as a bare file path or a script address, is shown as plain text. Any typed note, even a single
  // space, marks the drawer as unsaved.
  return (
    <DraftDialog
      placement="end"
      unsaved={notes !== ''}
      title={supplier.display_name}
      onClose={onClose}
      bodyClassName="flex flex-col gap-6"
      footer={offeredDecisions.map((decision) => (
        <Button
          key={decision}
          variant={DECISIONS[decision].variant}
          disabled={review.isPending}
          onClick={() => decide(decision)}
        >
          {DECISIONS[decision].label}
        </Button>
      ))}
    >
      <DetailList
        items={[
          { label: 'Legal name', value: supplier.legal_name ?? '—' },
          { label: 'Country', value: supplier.country ?? '—' },
          { label: 'Contact', value: supplier.contact_email ?? '—' },
          { label: 'Current tier', value: <TierBadge tier={supplier.verification_tier} /> },
          {
            label: 'Payout account',
            value: supplier.stripe_connect_account_id ? 'Connected' : 'Not connected',
          },
          { label: 'Completed orders', value: supplier.transacted_order_count },
        ]}
      />
      <ListSection title="KYB documents">
        {documents.length === 0 && <p className="text-ink-soft text-sm">No documents uploaded.</p>}
        <ul className="flex flex-col gap-1.5 text-sm">
          {documents.map(([name, address]) => (
            <li key={name}>
              {/^https?:\/\//i.test(address) ? (
                <a
                  href={address}
                  target="_blank"
                  rel="noreferrer"
                  className="focus-ring rounded-sm text-brand-700 underline"
                >
                  {humanizeSnakeCase(name)}
                </a>
              ) : (
                `${humanizeSnakeCase(name)} (not a web address)`
              )}
            </li>
          ))}
        </ul>
      </ListSection>
      <Field label="Review notes">
        <Textarea
          rows={3}
          placeholder="Optional notes for the audit trail"
          value={notes}
          onValueChange={setNotes}
        />
      </Field>
      {dialog}
    </DraftDialog>
  )
}
