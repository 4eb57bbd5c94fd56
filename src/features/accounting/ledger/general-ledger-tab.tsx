/*
 * Shows the general ledger one page at a time, with filters, exports and a dialog for a single
 * row. Two copies of the filter exist: the one being edited in the toolbar and the one in the list
 * state that the paged query runs on. Editing alone fetches nothing; Apply Filter or a page change
 * copies the edited filter into the list state, and the query follows. Exports take the edited
 * filter directly and read the ledger anew, so they cover the matching rows and not just the page
 * on screen.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { saveFile } from '@/foundation/files/save-file'
import { formatStoreDate } from '@/foundation/locale/dates'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import type { GeneralLedgerRow, LedgerFilter } from '@/services/accounting/financial-statements'
import { QueryState } from '@/shared/lists/query-state'
import { useListState } from '@/shared/lists/use-list-state'
import { usePagedQuery } from '@/shared/lists/use-paged-query'
import { Badge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { EmptyState } from '@/ui/empty-state'
import { Field } from '@/ui/field'
import { ListRowsSkeleton } from '@/ui/list-rows-skeleton'
import { PaginationFooter } from '@/ui/pagination-footer'
import { type DataListColumn, ResponsiveDataList } from '@/ui/responsive-data-list'
import { Select } from '@/ui/select'
import { Toolbar } from '@/ui/toolbar'
import { accountOptions } from '../account-options'
import { accountsQuery, LOAD_FAILURES, ledgerQuery } from '../accounting-queries'
import { useBookContext } from '../book-files'
import {
  Balance,
  CodeChip,
  DetailsDialog,
  DownloadPdfButton,
  EntryDay,
  ExportCsvButton,
  PeriodFilter,
  SideAmount,
  TwoLines,
  ViewEntryAction,
} from '../book-parts'
import { SectionTitle } from '../section-title'
import { failureToast, successToast } from '../toasts'
import { downloadGeneralLedgerPdf, exportGeneralLedgerCsv, readLedgerExport } from './ledger-export'

/**
 * Starting value for both the edited and the applied filter, so the two compare as equal until the
 * user changes something.
 */
const NO_FILTER: LedgerFilter = { accountId: '', startDate: '', endDate: '' }

/**
 * Keyed by the value passed to the download mutation, which picks the writer and both toast texts
 * from the same entry. Both writers take the same arguments, so another format needs only an entry
 * here and a button.
 */
const FORMATS = {
  csv: {
    write: exportGeneralLedgerCsv,
    done: 'General Ledger CSV exported successfully',
    failed: 'Failed to export CSV file',
  },
  pdf: {
    write: downloadGeneralLedgerPdf,
    done: 'General Ledger PDF downloaded successfully',
    failed: 'Failed to generate PDF report',
  },
}

export function GeneralLedgerTab() {
  const storeId = useStoreId()
  const context = useBookContext()
  // Undefined until the accounts have loaded; the account select and the export lookup both allow
  // for that.
  const accounts = useQuery(accountsQuery(storeId)).data
  const list = useListState({ filters: NO_FILTER, pageSize: 50 })
  // The request built from the list state goes into the ledger query together with the store id.
  const ledger = usePagedQuery(list, (request) => ledgerQuery(storeId, request))
  // The filter as edited in the toolbar. It differs from list.filters until it is applied.
  const [controls, setControls] = useState(NO_FILTER)
  // Holds the row itself and not its id, so the open dialog keeps its content when the list behind
  // it refetches or turns a page. Null means no dialog.
  const [viewedRow, setViewedRow] = useState<GeneralLedgerRow | null>(null)

  // One mutation serves both formats, with the format as its variable. Reading the rows and
  // writing the file both happen inside it, so a failure in either step ends in the failure toast
  // of that format.
  const download = useStoreMutation({
    mutationFn: async (storeId, format: keyof typeof FORMATS) => {
      const ledgerExport = await readLedgerExport(
        storeId,
        controls,
        accounts?.find(({ id }) => id === controls.accountId),
      )
      // The CSV writer returns a file and the PDF writer a promise of one; await accepts both.
      saveFile(await FORMATS[format].write(ledgerExport, context))
    },
    successToast: (_, format) => successToast(FORMATS[format].done),
    errorToast: (_, format) => failureToast(FORMATS[format].failed),
  })

  // Shared by both export buttons: either download makes both busy, and a ledger fetch disables
  // both. The button texts also follow the shared pending state, so they change together.
  const whileBusy = { busy: download.isPending, disabled: ledger.isFetching }

  function apply() {
    // With the same filter on page 1, setting it again would leave the request as it was and fetch
    // nothing new, so the query is refetched by hand. Comparing as JSON text works because both
    // objects descend from NO_FILTER and spreading keeps its key order. On page 3 with an
    // unchanged filter the other branch runs.
    if (list.page === 1 && JSON.stringify(controls) === JSON.stringify(list.filters)) void ledger.refetch()
    else list.setFilters(controls)
  }

  // Columns hidden on mobile aren't lost there: date, account and running balance come back
  // through the list's primary, secondary and trailing slots below. Hide or show a column in step
  // with those slots.
  const columns: DataListColumn<GeneralLedgerRow>[] = [
    {
      key: 'date',
      header: 'Date & Time',
      mobile: 'hidden',
      cell: (row) => <EntryDay {...row} />,
    },
    {
      key: 'account',
      header: 'Account',
      mobile: 'hidden',
      cell: (row) => <TwoLines first={<CodeChip>{row.account_code}</CodeChip>} second={row.account_name} />,
    },
    {
      key: 'reference',
      header: 'Reference',
      tablet: 'hidden',
      // Stays visible on mobile and is hidden on tablets only, unlike its neighbours.
      cell: ({ reference_type, document }) => (
        <TwoLines first={<Badge>{reference_type}</Badge>} second={document} />
      ),
    },
    {
      key: 'debit',
      header: 'Debit',
      mobileLabel: 'Debit Amount',
      numeric: true,
      className: 'text-ink',
      cell: (row) => <SideAmount amount={row.debit_amount} />,
    },
    {
      key: 'credit',
      header: 'Credit',
      mobileLabel: 'Credit Amount',
      numeric: true,
      className: 'text-ink',
      cell: (row) => <SideAmount amount={row.credit_amount} />,
    },
    {
      key: 'balance',
      header: 'Running Balance',
      mobile: 'hidden',
      numeric: true,
      // The balance arrives with the row. Nothing is added up here, so a page can be shown without
      // the rows before it.
      cell: (row) => <Balance amount={row.running_balance} />,
    },
  ]

  // The toolbar sits outside QueryState, so the filter can still be changed while the ledger is
  // loading, has failed or came back empty.
  return (
    <>
      <Toolbar
        className="items-end"
        end={
          <>
            <ExportCsvButton {...whileBusy} onClick={() => download.mutate('csv')}>
              {download.isPending ? 'Exporting...' : undefined}
            </ExportCsvButton>
            <DownloadPdfButton {...whileBusy} onClick={() => download.mutate('pdf')}>
              {download.isPending ? 'Generating...' : undefined}
            </DownloadPdfButton>
          </>
        }
      >
        <Field label="Account" className="w-full sm:w-52">
          <Select
            options={accountOptions('All accounts', accounts)}
            value={controls.accountId}
            onValueChange={(accountId) => setControls({ ...controls, accountId })}
          />
        </Field>
        <PeriodFilter period={controls} onChange={(changes) => setControls({ ...controls, ...changes })} />
        <Button variant="primary" className="max-sm:w-full" busy={ledger.isFetching} onClick={apply}>
          Apply Filter
        </Button>
      </Toolbar>
      <SectionTitle
        ref={list.topRef}
        title="General Ledger"
        description="Detailed view of all account transactions and running balances."
      />
      <QueryState
        query={ledger}
        loading={<ListRowsSkeleton />}
        errorTitle={LOAD_FAILURES.ledger}
        empty={<EmptyState title="No transactions found for the selected criteria" />}
      >
        {({ rows, total }) => (
          <>
            <ResponsiveDataList
              label="General ledger"
              items={rows}
              loading={ledger.isFetching}
              columns={columns}
              rowKey={(row) => row.id}
              primary={(row) => (
                <>
                  <CodeChip>{row.account_code}</CodeChip> <Badge>{formatStoreDate(row.entry_date)}</Badge>
                </>
              )}
              secondary={(row) => row.account_name}
              trailing={(row) => (
                <TwoLines first={<Balance amount={row.running_balance} />} second="Running Balance" />
              )}
              actionsHeader="Actions"
              actions={(row) => <ViewEntryAction onClick={() => setViewedRow(row)} />}
            />
            <PaginationFooter
              {...list.pagination(total)}
              label="records"
              onPageChange={(page) => {
                // Turning the page also applies edits still waiting in the toolbar, so the rows
                // shown match the controls.
                list.setFilters(controls)
                // Comes after the filters so that the page asked for is the last one set, whatever
                // setting filters does to the page.
                list.pagination(total).onPageChange(page)
              }}
            />
          </>
        )}
      </QueryState>
      {viewedRow && (
        <DetailsDialog
          title="Transaction Details"
          description="Detailed information for this ledger entry."
          onClose={() => setViewedRow(null)}
          details={[
            { label: 'Date', value: formatStoreDate(viewedRow.entry_date) },
            { label: 'Entry Number', value: viewedRow.entry_number },
            { label: 'Document', value: viewedRow.document },
            { label: 'Account Code', value: viewedRow.account_code },
            { label: 'Account Name', value: viewedRow.account_name },
            {
              label: 'Reference Type',
              value: viewedRow.reference_type && <Badge>{viewedRow.reference_type}</Badge>,
            },
            { label: 'Entry Description', value: viewedRow.entry_description ?? '-' },
            { label: 'Line Description', value: viewedRow.line_description },
            { label: 'Debit Amount', value: <SideAmount amount={viewedRow.debit_amount} /> },
            { label: 'Credit Amount', value: <SideAmount amount={viewedRow.credit_amount} /> },
            { label: 'Running Balance', value: <Balance amount={viewedRow.running_balance} /> },
          ]}
        />
      )}
    </>
  )
}
