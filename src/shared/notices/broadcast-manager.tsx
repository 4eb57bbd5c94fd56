/*
 * Shows the messages sent so far as a table, or as a compact list on small screens, and opens the
 * composer for a new one. The `agencyId` picks both whose messages are loaded and whom a new one
 * is sent for. The composer invalidates the same query that this list reads, so a new message
 * shows up without any callback between the two.
 */
import { useQuery } from '@tanstack/react-query'
import { Megaphone, Plus } from 'lucide-react'
import { useState } from 'react'
import { formatStoreDateTime } from '@/foundation/locale/dates'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { BROADCAST_KINDS } from '@/services/notices/broadcast-kinds'
import { type Broadcast, broadcastsQuery } from '@/services/notices/broadcast-service'
import { firstStep } from '@/shared/lists/first-step'
import { QueryState } from '@/shared/lists/query-state'
import { audienceOf } from '@/shared/notices/broadcast-audiences'
import { BroadcastComposer } from '@/shared/notices/broadcast-composer'
import { StatusBadge, type Tone } from '@/ui/badge'
import { Button } from '@/ui/button'
import type { DataListColumn } from '@/ui/data-list-types'
import { EmptyState } from '@/ui/empty-state'
import { PageHeader } from '@/ui/page-header'
import { ResponsiveDataList } from '@/ui/responsive-data-list'

/**
 * A status that is missing here, such as `draft`, gets no tone and is left to the badge's default.
 */
const STATUS_TONES: Record<string, Tone> = { sending: 'brand', sent: 'success', failed: 'danger' }

const statusBadge = ({ status }: Broadcast) => <StatusBadge tone={STATUS_TONES[status]}>{status}</StatusBadge>

/**
 * Kind `other` shows the label that the sender typed. A preset that is no longer in the list shows
 * its raw value instead of an empty cell.
 */
const kindOf = ({ preset, type_label }: Broadcast) =>
  preset === 'other' ? type_label : (BROADCAST_KINDS.find(({ value }) => value === preset)?.label ?? preset)

/**
 * With 120 sent and 3 failed the cell reads "120 (3 failed)" and opens to list the failed
 * addresses; without failures it is just the number.
 */
function reached({ status, sent_count, failed_count, failed_recipients }: Broadcast) {
  // A draft has gone to nobody yet, and a dash keeps it apart from a message that was sent and
  // reached 0.
  if (status === 'draft') return '—'
  if (!failed_count) return sent_count
  return (
    <details>
      <summary className="focus-ring cursor-pointer rounded">
        {sent_count} <span className="text-danger-ink">({failed_count} failed)</span>
      </summary>
      <ul className="mt-1 max-h-40 overflow-y-auto text-xs">
        {failed_recipients.map((email) => (
          <li key={email}>{email}</li>
        ))}
      </ul>
    </details>
  )
}

/** The notices of an agency, or without one the operators', and the way to write another. */
export function BroadcastManager({
  agencyId,
  isReadOnly,
}: {
  agencyId: string | null
  /**
   * Disables the button that opens the composer; the list stays readable.
   */
  isReadOnly?: boolean
}) {
  const query = useQuery(broadcastsQuery(agencyId))
  const timeZone = useStoreTimezone()
  // The composer is mounted only while this is true, so each opening starts with an empty form and
  // a new message id. Keeping it mounted would reuse the id of the last message.
  const [isComposing, setIsComposing] = useState(false)
  // Built during render because the Sent column needs the store's time zone. Columns marked
  // `hidden` for mobile return there as the list's `primary`, `secondary` and `trailing` parts, so
  // a change to one belongs in both places.
  const columns: DataListColumn<Broadcast>[] = [
    {
      key: 'subject',
      header: 'Subject',
      cell: (row) => row.subject,
      className: 'whitespace-normal font-medium text-ink',
      mobile: 'hidden',
    },
    {
      key: 'type',
      header: 'Type',
      className: 'whitespace-normal text-ink-soft',
      cell: kindOf,
      mobile: 'hidden',
    },
    { key: 'audience', header: 'Audience', cell: (row) => audienceOf(row.audience).label, mobile: 'meta' },
    { key: 'status', header: 'Status', cell: statusBadge, mobile: 'hidden' },
    { key: 'reached', header: 'Reached', cell: reached, numeric: true, mobile: 'meta' },
    {
      key: 'sent',
      header: 'Sent',
      // Without a sending time there is nothing to format, so a dash is shown.
      cell: (row) => (row.sent_at ? formatStoreDateTime(row.sent_at, timeZone) : '—'),
      mobile: 'meta',
    },
  ]
  // One element used twice, in the page header and as the first step of the empty state, so both
  // follow `isReadOnly`.
  const add = (
    <Button variant="primary" icon={<Plus />} disabled={isReadOnly} onClick={() => setIsComposing(true)}>
      New message
    </Button>
  )
  return (
    <div className="flex flex-col gap-4">
      <PageHeader
        title="Messages"
        description={
          agencyId
            ? 'Send a notice to the merchants on your platform.'
            : 'Send a notice to agencies, merchants, or both.'
        }
        actions={add}
      />
      <QueryState
        query={query}
        errorTitle="Could not load messages"
        empty={
          <EmptyState
            icon={<Megaphone />}
            title="No messages yet"
            description={`When you need to tell ${agencyId ? 'your merchants' : 'everyone'} something — planned work, a change to how something behaves, a new capability — send it from here.`}
            action={firstStep(add, 'Write your first message')}
          />
        }
      >
        {(rows) => (
          <ResponsiveDataList
            label="Messages"
            items={rows}
            columns={columns}
            rowKey={(row) => row.id}
            primary={(row) => row.subject}
            secondary={kindOf}
            trailing={statusBadge}
          />
        )}
      </QueryState>
      {isComposing && <BroadcastComposer agencyId={agencyId} onClose={() => setIsComposing(false)} />}
    </div>
  )
}
