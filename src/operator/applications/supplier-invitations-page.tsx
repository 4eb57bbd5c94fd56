/*
 * Shows the invites sent to approved suppliers and lets an operator resend or revoke them. The
 * chosen status goes to the query, and the rows come back through ReviewList into a responsive
 * list whose columns format dates in the store's timezone. The badge shows a computed status,
 * whereas the row buttons go by the stored one. Resend and revoke both name the suppliers key for
 * invalidation, so the list can pick up the new state after either.
 */
import { useQuery } from '@tanstack/react-query'
import { Ban } from 'lucide-react'
import { Link } from 'react-router'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { formatStoreDate, formatStoreDateTime } from '@/foundation/locale/dates'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { invitationToast } from '@/shared/invitations/invitation-toast'
import { useListState } from '@/shared/lists/use-list-state'
import { StatusBadge } from '@/ui/badge'
import { Button, buttonStyles } from '@/ui/button'
import { IconButton } from '@/ui/icon-button'
import { PageHeader } from '@/ui/page-header'
import { type DataListColumn, ResponsiveDataList } from '@/ui/responsive-data-list'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { effectiveInviteStatus } from './application-details'
import { ReviewList } from './review-list'
import {
  resendSupplierInvite,
  revokeSupplierInvite,
  SUPPLIERS_KEY,
  type SupplierInvite,
  supplierInvitesQuery,
} from './suppliers-service'

const STATUSES = [
  { value: '', label: 'All' },
  { value: 'pending', label: 'Pending' },
  { value: 'accepted', label: 'Accepted' },
  { value: 'expired', label: 'Expired' },
  { value: 'revoked', label: 'Revoked' },
] as const

/**
 * Indexed by the result of effectiveInviteStatus, so a status added there needs a tone here too.
 * The const assertion keeps the tones as literals, not plain strings.
 */
const TONES = { pending: 'brand', accepted: 'success', expired: 'warning', revoked: 'neutral' } as const

/**
 * Shared by the table column, the search and the mobile heading, so all three use the same value.
 */
const email = (invite: SupplierInvite) => invite.applicant_email

/**
 * Uses the effective status instead of invite.status, so the label can differ from the stored
 * column that InviteActions reads.
 */
function statusBadge(invite: SupplierInvite) {
  const status = effectiveInviteStatus(invite)
  return <StatusBadge tone={TONES[status]}>{status}</StatusBadge>
}

/**
 * A function of the zone because the timezone comes from a hook, which cannot run at module level.
 * Email and status are hidden on mobile, where the list already shows them as its primary and
 * trailing content; leaving them visible would repeat them.
 */
const columnsIn = (zone: string): DataListColumn<SupplierInvite>[] => [
  {
    key: 'email',
    header: 'Applicant email',
    mobile: 'hidden',
    className: 'font-medium text-ink',
    cell: email,
  },
  { key: 'status', header: 'Status', mobile: 'hidden', cell: statusBadge },
  { key: 'expires', header: 'Expires', cell: (invite) => formatStoreDateTime(invite.expires_at, zone) },
  {
    key: 'sent',
    header: 'Sent',
    // The count covers all sends, but the date is that of the latest: three sends read as "3×"
    // followed by the last date.
    cell: (invite) => `${invite.sent_count}× · ${formatStoreDate(invite.last_sent_at, zone)}`,
  },
]

/**
 * Each row has its own instance, so its pending flags and confirmation dialog belong to a single
 * invite.
 */
function InviteActions({ invite: { id, status } }: { invite: SupplierInvite }) {
  const { confirm, dialog } = useConfirmDialog()
  // The same call serves Resend and Invite again; for a revoked invite only the button's label
  // differs.
  const resend = useAppMutation({
    mutationFn: () => resendSupplierInvite(id),
    invalidates: [SUPPLIERS_KEY],
    successToast: () =>
      invitationToast({
        title: 'Invite resent',
        description: 'A fresh link was emailed and the 7-day window reset.',
        variant: 'success',
      }),
    errorToast: 'Resend failed',
  })
  const revoke = useAppMutation({
    mutationFn: () => revokeSupplierInvite(id),
    invalidates: [SUPPLIERS_KEY],
    successToast: 'Invite revoked',
    errorToast: 'Revoke failed',
  })
  // The revoke request goes out only after the operator confirms; declining leaves the invite
  // untouched.
  async function askToRevoke() {
    const question = { title: 'Revoke invite?', message: 'The invite link will stop working.' }
    if (
      await confirm({
        ...question,
        confirmLabel: 'Revoke',
        tone: 'danger',
        undo: 'You can invite them again.',
      })
    )
      revoke.mutate()
  }
  // An accepted invite offers no actions. This return has to stay below the hooks: a refetch can
  // turn a pending row into an accepted one, and React requires the same hooks to run on every
  // render of a mounted component.
  if (status === 'accepted') return null
  // Blocks both buttons while either request runs, so a resend and a revoke of one invite cannot
  // overlap from this row.
  const isBusy = resend.isPending || revoke.isPending
  return (
    <>
      <Button size="sm" disabled={isBusy} onClick={() => resend.mutate()}>
        {resend.isPending ? 'Sending…' : status === 'revoked' ? 'Invite again' : 'Resend'}
      </Button>
      {status !== 'revoked' && (
        <IconButton label="Revoke invite" icon={<Ban />} disabled={isBusy} onClick={askToRevoke} />
      )}
      {dialog}
    </>
  )
}

/**
 * A router link styled as a button, since it navigates and performs no action. The header and the
 * empty state use it with different labels.
 */
const applicationsLink = (label: string) => (
  <Link to="/super/supplier-applications" className={buttonStyles()}>
    {label}
  </Link>
)

export default function SupplierInvitationsPage() {
  const columns = columnsIn(useStoreTimezone())
  // Unlike the applications page, this list opens on All, because the empty status adds no
  // condition to the query. Only the status reaches that query; the search text is matched against
  // the email handed to ReviewList.
  const list = useListState<{ search: string; status: SupplierInvite['status'] | '' }>({
    filters: { search: '', status: '' },
    pageSize: 50,
  })
  const { status } = list.filters
  return (
    <div className="flex flex-col gap-4">
      <PageHeader
        title="Supplier Invitations"
        description={
          <>
            Invites are sent by <strong className="font-semibold">approving a supplier application</strong>.
            Each link works once and expires after 7 days — resend to extend, or revoke to cancel.
          </>
        }
        actions={applicationsLink('Review applications')}
      />
      <ReviewList
        noun="invitations"
        query={useQuery(supplierInvitesQuery(status))}
        list={list}
        statuses={STATUSES}
        placeholder="Search by applicant email..."
        searched={(invite) => [email(invite)]}
        empty={{
          title: `No ${status} invitations yet`,
          description:
            'Invitations are created when you approve a supplier application. Review the pending applications to send an invite.',
          action: applicationsLink('Review supplier applications'),
        }}
      >
        {(invites) => (
          <ResponsiveDataList
            label="Supplier invitations"
            items={invites}
            columns={columns}
            rowKey={({ id }) => id}
            primary={email}
            trailing={statusBadge}
            actions={(invite) => <InviteActions invite={invite} />}
          />
        )}
      </ReviewList>
    </div>
  )
}
