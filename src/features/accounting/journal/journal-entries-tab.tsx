/*
 * Shows the store's journal page by page, with filters for text, status and period, and opens the
 * dialogs for reading and writing entries. The list state holds filters and page, the paged query
 * turns them into requests, and the total that comes back drives the pagination footer. A store
 * without any entries gets an invitation to write the first one in place of the toolbar. Once an
 * entry is posted, the list goes back to page 1.
 */
import { Plus } from 'lucide-react'
import { useState } from 'react'
import { formatStoreDate } from '@/foundation/locale/dates'
import { useCurrency } from '@/foundation/money/use-currency'
import { useStoreId } from '@/foundation/store/use-store'
import type { JournalEntry, JournalFilter } from '@/services/accounting/accounting-records'
import { firstStep } from '@/shared/lists/first-step'
import { ListEmptyState } from '@/shared/lists/list-empty-state'
import { ListToolbar } from '@/shared/lists/list-toolbar'
import { QueryState } from '@/shared/lists/query-state'
import { useListState } from '@/shared/lists/use-list-state'
import { usePagedQuery } from '@/shared/lists/use-paged-query'
import { Badge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { Field } from '@/ui/field'
import { ListRowsSkeleton } from '@/ui/list-rows-skeleton'
import { PaginationFooter } from '@/ui/pagination-footer'
import { type DataListColumn, ResponsiveDataList } from '@/ui/responsive-data-list'
import { Select } from '@/ui/select'
import { journalQuery, LOAD_FAILURES } from '../accounting-queries'
import { CodeChip, EntryDay, PeriodFilter, TwoLines, useIsWide, ViewEntryAction } from '../book-parts'
import { SectionTitle } from '../section-title'
import { JournalEntryDetails } from './journal-entry-details'
import { JournalEntryEditor } from './journal-entry-editor'
import { JournalStatusBadge, STATUSES } from './journal-status'

/**
 * An empty string means that a filter is not set. For the status it has to equal the value of the
 * "All statuses" option, so that the select shows that option at the start.
 */
const NO_FILTERS: JournalFilter = { search: '', status: '', startDate: '', endDate: '' }

export function JournalEntriesTab() {
  const storeId = useStoreId()
  const { formatPrice } = useCurrency()
  const isWide = useIsWide()
  // Filtering and paging happen in the request, not in the browser: with 50 entries to a page, a
  // journal of 120 takes three requests to read through.
  const list = useListState({ filters: NO_FILTERS, pageSize: 50 })
  // The hook builds the request from the list state and the store is added here. While
  // isPlaceholderData is true, the rows are not yet those of the requested page, which is why the
  // list below is told that it is loading.
  const journal = usePagedQuery(list, (request) => journalQuery(storeId, request))
  const [isEditing, setIsEditing] = useState(false)
  // Keeps the whole entry, including its lines, so the details open without another request and
  // stay the same if the page reloads behind them.
  const [viewedEntry, setViewedEntry] = useState<JournalEntry | null>(null)

  // Number and status are hidden on phones because the compact row shows them as its primary and
  // trailing parts. The other columns stay there, some under a mobileLabel of their own.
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
      // A wide screen has room for day and time, so EntryDay receives all fields of the entry;
      // otherwise the date stands alone.
      cell: (entry) => (isWide ? <EntryDay {...entry} /> : formatStoreDate(entry.entry_date)),
    },
    {
      key: 'reference',
      header: 'Reference',
      tablet: 'hidden',
      mobileLabel: 'Reference Type',
      // Puts the kind of reference above the document it belongs to. This is the one column left
      // out at tablet width.
      cell: ({ reference_type, document }) => (
        <TwoLines first={<Badge>{reference_type}</Badge>} second={document} />
      ),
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

  // True only when a loaded, unfiltered journal has a total of 0. Before the data arrives the
  // total is undefined, so the toolbar shows during loading. With a filter set, a total of 0 also
  // keeps the toolbar, since the user needs it to clear the filter.
  const isNew = journal.data?.total === 0 && !list.isFiltered
  // One element for two places: the end of the toolbar, and the empty state, where firstStep
  // receives it with a text for the first entry.
  const addButton = (
    <Button variant="primary" icon={<Plus />} onClick={() => setIsEditing(true)}>
      New Journal Entry
    </Button>
  )

  // The editor and the details sit outside QueryState, whose children need loaded rows. The button
  // in the empty state can therefore open the editor while there is no list to show.
  return (
    <>
      {!isNew && (
        <ListToolbar
          end={addButton}
          list={list}
          label="Search journal entries"
          placeholder="Number, description, sale or order..."
          className="items-end"
        >
          <Field label="Status" className="max-sm:w-full">
            <Select
              options={[{ value: '', label: 'All statuses' }, ...STATUSES]}
              value={list.filters.status}
              onValueChange={(status) => list.setFilters({ status })}
            />
          </Field>
          <PeriodFilter period={list.filters} onChange={list.setFilters} />
          <Button variant="ghost" className="max-sm:w-full" onClick={list.resetFilters}>
            Clear Filters
          </Button>
        </ListToolbar>
      )}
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
          <ListEmptyState
            list={list}
            label="entries"
            title={list.isFiltered ? 'No entries found' : 'No journal entries yet'}
            description="Sales, expenses and manual entries appear here once they are posted."
            action={firstStep(addButton, 'Write your first entry')}
          />
        }
      >
        {({ rows, total }) => (
          <>
            <ResponsiveDataList<JournalEntry>
              label="Journal entries"
              items={rows}
              loading={journal.isPlaceholderData}
              columns={columns}
              rowKey={(entry) => entry.id}
              primary={(entry) => <CodeChip>{entry.entry_number}</CodeChip>}
              secondary={(entry) => entry.description}
              trailing={(entry) => <JournalStatusBadge status={entry.status} />}
              actionsHeader="Actions"
              actions={(entry) => <ViewEntryAction onClick={() => setViewedEntry(entry)} />}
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
      {viewedEntry && <JournalEntryDetails entry={viewedEntry} onClose={() => setViewedEntry(null)} />}
    </>
  )
}
