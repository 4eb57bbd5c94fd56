import { Plus } from 'lucide-react'
import { useState } from 'react'
import { formatStoreDate, formatStoreTime } from '@/foundation/locale/dates'
import { useCurrency } from '@/foundation/money/use-currency'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import type { JournalEntry } from '@/services/accounting/accounting-records'
import { QueryState } from '@/shared/lists/query-state'
import { useListState } from '@/shared/lists/use-list-state'
import { usePagedQuery } from '@/shared/lists/use-paged-query'
import { Badge, StatusBadge, type Tone } from '@/ui/badge'
import { Button } from '@/ui/button'
import { EmptyState } from '@/ui/empty-state'
import { Field } from '@/ui/field'
import { ListRowsSkeleton } from '@/ui/list-rows-skeleton'
import { matchesSearch } from '@/ui/matches-search'
import { PaginationFooter } from '@/ui/pagination-footer'
import { type DataListColumn, ResponsiveDataList } from '@/ui/responsive-data-list'
import { SearchField } from '@/ui/search-field'
import { Select } from '@/ui/select'
import { Toolbar } from '@/ui/toolbar'
import { journalQuery, LOAD_FAILURES } from '../accounting-queries'
import { CodeChip, DetailsDialog, PeriodFilter, TwoLines, useIsWide, ViewEntryAction } from '../book-parts'
import { SectionTitle } from '../section-title'
import { JournalEntryEditor } from './journal-entry-editor'

const STATUSES: { value: string; label: string; tone: Tone }[] = [
  { value: 'POSTED', label: 'Posted', tone: 'success' },
  { value: 'DRAFT', label: 'Draft', tone: 'neutral' },
  { value: 'REVERSED', label: 'Reversed', tone: 'danger' },
]

const NO_FILTERS = { search: '', status: '', startDate: '', endDate: '' }

const passes = (entry: JournalEntry, { search, status, startDate, endDate }: typeof NO_FILTERS) =>
  matchesSearch([entry.entry_number, entry.description], search) &&
  (!status || entry.status === status) &&
  (!startDate || entry.entry_date >= startDate) &&
  (!endDate || entry.entry_date <= endDate)

function JournalStatusBadge({ status }: { status: string }) {
  const known = STATUSES.find(({ value }) => value === status)
  return <StatusBadge tone={known?.tone}>{known?.label ?? status}</StatusBadge>
}

export function JournalEntriesTab() {
  const storeId = useStoreId()
  const { formatPrice } = useCurrency()
  const timeZone = useStoreTimezone()
  const isWide = useIsWide()
  const list = useListState({ filters: {}, pageSize: 50 })
  const journal = usePagedQuery(list, (request) => journalQuery(storeId, request))
  // These narrow the page on screen, so unlike a list's own filters they keep the page.
  const [filters, setFilters] = useState(NO_FILTERS)
  const narrow = (changes: Partial<typeof NO_FILTERS>) => setFilters({ ...filters, ...changes })
  const [isEditing, setIsEditing] = useState(false)
  const [viewed, setViewed] = useState<JournalEntry | null>(null)

  const columns: DataListColumn<JournalEntry>[] = [
    {
      key: 'number',
      header: 'Entry Number',
      mobile: 'hidden',
      className: 'max-w-64',
      cell: (entry) => <CodeChip>{entry.entry_number}</CodeChip>,
    },
    {
      key: 'date',
      header: 'Date & Time',
      mobileLabel: 'Date',
      cell: ({ entry_date, created_at }) => {
        const day = formatStoreDate(entry_date)
        if (!isWide) return day
        const postedOn = formatStoreDate(created_at, timeZone)
        // The time alone would read as that of the business.
        const posted = postedOn === day ? formatStoreTime(created_at, timeZone) : `Posted ${postedOn}`
        return <TwoLines first={day} second={posted} />
      },
    },
    {
      key: 'reference',
      header: 'Reference',
      mobileLabel: 'Reference Type',
      cell: (entry) => (entry.reference_type ? <Badge>{entry.reference_type}</Badge> : '-'),
    },
    {
      key: 'debit',
      header: 'Total Debit',
      numeric: true,
      className: 'text-ink',
      cell: (entry) => formatPrice(entry.total_debit),
    },
    {
      key: 'credit',
      header: 'Total Credit',
      numeric: true,
      className: 'text-ink',
      cell: (entry) => formatPrice(entry.total_credit),
    },
    {
      key: 'status',
      header: 'Status',
      mobile: 'hidden',
      cell: (entry) => <JournalStatusBadge status={entry.status} />,
    },
  ]

  return (
    <>
      <Toolbar
        end={
          <Button variant="primary" icon={<Plus />} onClick={() => setIsEditing(true)}>
            New Journal Entry
          </Button>
        }
      >
        <SearchField
          label="Search journal entries"
          placeholder="Search journal entries..."
          value={filters.search}
          onValueChange={(search) => narrow({ search })}
        />
      </Toolbar>
      <Toolbar className="items-end">
        <Field label="Status" className="max-sm:w-full">
          <Select
            options={[{ value: '', label: 'All statuses' }, ...STATUSES]}
            value={filters.status}
            onValueChange={(status) => narrow({ status })}
          />
        </Field>
        <PeriodFilter period={filters} onChange={narrow} />
        <Button variant="ghost" className="max-sm:w-full" onClick={() => setFilters(NO_FILTERS)}>
          Clear Filters
        </Button>
      </Toolbar>
      <SectionTitle
        ref={list.topRef}
        title="Journal Entries"
        description="Record and manage all accounting transactions."
      />
      <QueryState
        query={journal}
        loading={<ListRowsSkeleton rows={8} />}
        errorTitle={LOAD_FAILURES.journal}
        empty={
          <EmptyState
            title="No journal entries yet"
            description="Sales, expenses and manual entries appear here once they are posted."
          />
        }
      >
        {({ rows, total }) => (
          <>
            <ResponsiveDataList<JournalEntry>
              label="Journal entries"
              items={rows.filter((entry) => passes(entry, filters))}
              columns={columns}
              rowKey={(entry) => entry.id}
              primary={(entry) => <CodeChip>{entry.entry_number}</CodeChip>}
              secondary={(entry) => entry.description}
              trailing={(entry) => <JournalStatusBadge status={entry.status} />}
              actionsHeader="Actions"
              actions={(entry) => <ViewEntryAction onClick={() => setViewed(entry)} />}
              empty={<EmptyState title="No entries on this page match the filters" />}
            />
            <PaginationFooter {...list.pagination(total)} label="entries" />
          </>
        )}
      </QueryState>
      <JournalEntryEditor
        key={list.page}
        isOpen={isEditing}
        onClose={() => setIsEditing(false)}
        onSuccess={() => list.setPage(1)}
      />
      {viewed && (
        <DetailsDialog
          title="Journal Entry Details"
          description={`Detailed information for entry ${viewed.entry_number}`}
          onClose={() => setViewed(null)}
          details={[
            { label: 'Entry Number', value: viewed.entry_number },
            { label: 'Date', value: formatStoreDate(viewed.entry_date) },
            { label: 'Status', value: <JournalStatusBadge status={viewed.status} /> },
            {
              label: 'Reference Type',
              value: viewed.reference_type && <Badge>{viewed.reference_type}</Badge>,
            },
            {
              label: 'Description',
              value: <p className="rounded-lg bg-canvas px-3 py-2">{viewed.description}</p>,
            },
            {
              label: 'Total Debit',
              value: <span className="font-medium text-success-ink">{formatPrice(viewed.total_debit)}</span>,
            },
            {
              label: 'Total Credit',
              value: <span className="font-medium text-brand-700">{formatPrice(viewed.total_credit)}</span>,
            },
          ]}
        />
      )}
    </>
  )
}
