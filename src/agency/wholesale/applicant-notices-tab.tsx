/*
 * Shows the messages prepared for applicants after a decision, under a card where managers choose
 * whether such messages wait for them or go out automatically. The two parts use separate data:
 * the list has its own query, while the mode is read from the agency in the context and refreshed
 * by invalidating the user's agencies. Opening a message puts it into state, which mounts the
 * dialog for editing and sending.
 */
import { useQuery } from '@tanstack/react-query'
import { Eye, Mail, Pencil } from 'lucide-react'
import { useState } from 'react'
import { userAgenciesQuery } from '@/foundation/auth/user-agencies'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { QueryState } from '@/shared/lists/query-state'
import { StatusBadge } from '@/ui/badge'
import { Card } from '@/ui/card'
import { EmptyState } from '@/ui/empty-state'
import { IconButton } from '@/ui/icon-button'
import { RadioGroup } from '@/ui/radio-group'
import { type DataListColumn, ResponsiveDataList } from '@/ui/responsive-data-list'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { ManagersOnly } from '../managers-only'
import { useAgency } from '../use-agency'
import { ApplicantNoticeDialog } from './applicant-notice-dialog'
import { type ApplicantNotice, applicantNoticesQuery, setApplicantNotificationMode } from './notices-service'

/**
 * The values are passed unchanged to the backend as the new mode, and "automatic" is also tested
 * for by name below.
 */
const MODES = [
  { value: 'manual', label: 'I will send it' },
  { value: 'automatic', label: 'Send it for me' },
]
const DECISIONS: Record<string, string> = { needs_clarification: 'More detail needed', approved: 'Approved' }

/**
 * A draft gets its own wording, since its status alone wouldn't say that the applicant has heard
 * nothing yet. Other statuses are shown as stored, and all but "sent" are in the danger tone.
 */
function statusBadge({ status }: ApplicantNotice) {
  if (status === 'draft') return <StatusBadge tone="warning">not sent</StatusBadge>
  return <StatusBadge tone={status === 'sent' ? 'success' : 'danger'}>{status}</StatusBadge>
}

const COLUMNS: DataListColumn<ApplicantNotice>[] = [
  {
    key: 'to',
    header: 'To',
    mobile: 'hidden',
    className: 'font-medium text-ink',
    cell: (notice) => notice.recipient_email,
  },
  {
    key: 'about',
    header: 'About',
    mobile: 'meta',
    // A null decision, or one without an entry in the map, reads "Declined". A new kind of
    // decision would need its own entry to avoid that.
    cell: ({ decision }) => DECISIONS[decision ?? ''] ?? 'Declined',
  },
  { key: 'subject', header: 'Subject', mobile: 'hidden', cell: ({ subject }) => subject },
  { key: 'status', header: 'Status', mobile: 'hidden', cell: statusBadge },
]

/**
 * The radio group shows the mode being saved while the mutation runs, then the agency's stored
 * mode, or "manual" when none is stored. It keeps no state of its own, so a failed change falls
 * back to the stored value.
 */
function NotificationModeCard() {
  const { agency } = useAgency()
  const { confirm, dialog } = useConfirmDialog()
  // The mode belongs to the agency record, so the user's agencies are invalidated and not the list
  // of notices.
  const change = useAppMutation({
    mutationFn: (mode: string) => setApplicantNotificationMode(agency.id, mode),
    invalidates: [userAgenciesQuery.queryKey],
    // The second argument is the mode that was submitted, so the text describes the new choice
    // without waiting for the agency to be read again.
    successToast: (_, mode) =>
      mode === 'automatic'
        ? {
            title: 'We will send these for you',
            description: 'Decisions go straight to the applicant, under your brand.',
          }
        : {
            title: 'You will send these yourself',
            description: 'We prepare the message and you send it when you are ready.',
          },
    errorToast: 'Could not change that',
  })
  // Only a switch to "automatic" asks first, as it lets messages leave without anyone looking at
  // them. For "manual" the left side is already true, so no dialog opens and the change is sent at
  // once.
  async function choose(mode: string) {
    const isConfirmed =
      mode !== 'automatic' ||
      // An arrow key chooses as well.
      (await confirm({
        title: 'Send decisions for you?',
        message: 'From now on applicants are told each decision as soon as it is made.',
        confirmLabel: 'Send them for me',
        undo: 'You can take this back at any time. What was sent by then stays sent.',
      }))
    // After a refusal nothing is sent, and the group still shows the stored mode because its value
    // is controlled.
    if (isConfirmed) change.mutate(mode)
  }
  return (
    <Card
      title="Telling applicants the outcome"
      description="When a decision is made we write the message for you. Choose whether it waits for you to send it, or goes out on its own. Either way it carries your brand, not ours."
    >
      <RadioGroup
        aria-label="Telling applicants the outcome"
        options={MODES}
        value={change.pendingInput ?? agency.applicant_notification_mode ?? 'manual'}
        onValueChange={choose}
      />
      {dialog}
    </Card>
  )
}

export function ApplicantNoticesTab() {
  // The dialog invalidates this same query's key after saving or sending, which brings the new
  // subject and status into the list.
  const query = useQuery(applicantNoticesQuery(useAgency().agency.id))
  // Set by a click on the row as well as by its button. It isn't limited to managers: others can
  // open a message too, and the dialog locks its fields for them.
  const [open, setOpen] = useState<ApplicantNotice | null>(null)
  return (
    <div className="flex flex-col gap-4">
      <ManagersOnly>
        <NotificationModeCard />
      </ManagersOnly>
      <QueryState
        query={query}
        errorTitle="Failed to load messages"
        empty={
          <EmptyState
            icon={<Mail />}
            title="Nothing to send"
            description="Messages appear here once a decision has been made."
          />
        }
      >
        {(notices) => (
          <ResponsiveDataList
            label="Messages to applicants"
            items={notices}
            rowKey={({ id }) => id}
            columns={COLUMNS}
            primary={(notice) => notice.recipient_email}
            secondary={({ subject }) => subject}
            trailing={statusBadge}
            onRowClick={setOpen}
            actionsHeader="Actions"
            actions={(notice) => (
              <IconButton
                label={notice.status === 'sent' ? 'View' : 'Edit and send'}
                icon={notice.status === 'sent' ? <Eye /> : <Pencil />}
                onClick={() => setOpen(notice)}
              />
            )}
          />
        )}
      </QueryState>
      {open && <ApplicantNoticeDialog notice={open} onClose={() => setOpen(null)} />}
    </div>
  )
}
