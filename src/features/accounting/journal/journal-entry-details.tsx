/*
 * Shows one journal entry in a dialog: its header data, its lines in order and its two totals. All
 * of it comes from the entry passed in, so nothing is fetched here.
 */
import { formatStoreDate, formatStoreDateTime } from '@/foundation/locale/dates'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import type { JournalEntry } from '@/services/accounting/accounting-records'
import { Badge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { DetailList } from '@/ui/detail-list'
import { Dialog } from '@/ui/dialog'
import { ResponsiveDataList } from '@/ui/responsive-data-list'
import { CodeChip, SideAmount, TwoLines } from '../book-parts'
import { JournalStatusBadge } from './journal-status'

export function JournalEntryDetails({ entry, onClose }: { entry: JournalEntry; onClose: () => void }) {
  const timeZone = useStoreTimezone()
  // Sorts a copy, because the array belongs to the entry that the journal list also holds, and
  // sorting in place would reorder it there. Lines numbered 3, 1, 2 are shown as 1, 2, 3.
  const lines = entry.journal_entry_lines.toSorted((a, b) => a.line_number - b.line_number)
  // Rows without a value are filtered out before display, so an entry with no document or
  // description simply lacks that row. "Entered by" is never dropped, since an empty created_by
  // turns into "Automatic". The posting time is a moment and needs the store's time zone; the
  // entry date is formatted without one.
  const details = [
    { label: 'Entry Number', value: entry.entry_number },
    { label: 'Date', value: formatStoreDate(entry.entry_date) },
    { label: 'Posted', value: formatStoreDateTime(entry.created_at, timeZone) },
    { label: 'Entered by', value: entry.created_by || 'Automatic' },
    { label: 'Status', value: <JournalStatusBadge status={entry.status} /> },
    { label: 'Reference Type', value: <Badge>{entry.reference_type}</Badge> },
    { label: 'Document', value: entry.document },
    { label: 'Description', value: entry.description },
  ]
  return (
    <Dialog
      size="lg"
      title="Journal Entry Details"
      description={`Detailed information for entry ${entry.entry_number}`}
      onClose={onClose}
      footer={<Button onClick={onClose}>Close</Button>}
    >
      <DetailList items={details.filter(({ value }) => value)} />
      <div className="my-4">
        <ResponsiveDataList
          label="Lines of the entry"
          items={lines}
          rowKey={(line) => line.id}
          primary={(line) => line.chart_of_accounts.account_name}
          secondary={(line) => line.description}
          columns={[
            {
              key: 'account',
              header: 'Account',
              mobile: 'hidden',
              // The account's code and name come along with the line, so the chart of accounts
              // need not be loaded. Phones hide this column and show the name as the primary text.
              cell: ({ chart_of_accounts: account }) => (
                <TwoLines first={<CodeChip>{account.account_code}</CodeChip>} second={account.account_name} />
              ),
            },
            { key: 'description', header: 'Description', mobile: 'hidden', cell: (line) => line.description },
            {
              key: 'debit',
              header: 'Debit',
              numeric: true,
              cell: (line) => <SideAmount amount={line.debit_amount} />,
            },
            {
              key: 'credit',
              header: 'Credit',
              numeric: true,
              cell: (line) => <SideAmount amount={line.credit_amount} />,
            },
          ]}
        />
      </div>
      <DetailList
        items={[
          { label: 'Total Debit', value: <SideAmount amount={entry.total_debit} /> },
          { label: 'Total Credit', value: <SideAmount amount={entry.total_credit} /> },
        ]}
      />
    </Dialog>
  )
}
