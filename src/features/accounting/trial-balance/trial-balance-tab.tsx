/*
 * Shows the store's trial balance: totals and status on top, a block for each category, and a
 * grand total. The query fetches the balances and totals them before any part sees them, so the
 * screen and the files share one set of sums. Downloads go through a single mutation that is told
 * the format and handed the trial balance on screen. Each category appears as a table on wide
 * screens and as stacked rows on narrow ones, and the grand total reuses those rows.
 */
import { useQuery } from '@tanstack/react-query'
import { RefreshCw } from 'lucide-react'
import type { ReactNode } from 'react'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { saveFile } from '@/foundation/files/save-file'
import { useCurrency } from '@/foundation/money/use-currency'
import { useStoreId } from '@/foundation/store/use-store'
import { QueryState } from '@/shared/lists/query-state'
import { Badge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { Card } from '@/ui/card'
import { cn } from '@/ui/cn'
import { ListRowsSkeleton } from '@/ui/list-rows-skeleton'
import { StatCard, StatGrid } from '@/ui/stat-card'
import { Table, TableCell, TableHeading } from '@/ui/table'
import { Toolbar } from '@/ui/toolbar'
import { LOAD_FAILURES, trialBalanceQuery } from '../accounting-queries'
import { useBookContext } from '../book-files'
import {
  CategoryHeading,
  CodeChip,
  DownloadPdfButton,
  ExportCsvButton,
  SideAmount,
  useIsWide,
} from '../book-parts'
import { failureToast, successToast } from '../toasts'
import { asOfToday, trialBalanceCsv, trialBalancePdf } from './trial-balance-export'
import { type TrialBalance, totalTrialBalance } from './trial-balance-totals'

/**
 * Keeps what differs between the formats in one place: the writer and the two messages. The keys
 * also serve as the type of a download's format, so a new entry here can be asked for at once.
 */
const FORMATS = {
  csv: {
    write: trialBalanceCsv,
    done: 'Trial balance CSV exported successfully',
    failed: 'Failed to export CSV',
  },
  pdf: {
    write: trialBalancePdf,
    done: 'Trial balance PDF downloaded successfully',
    failed: 'Failed to generate PDF',
  },
}

export function TrialBalanceTab() {
  // The screen's date and totals take their zone and price format from the same context that the
  // files get, so both print them alike.
  const context = useBookContext()
  const { formatPrice, timeZone } = context
  // Totals are derived from the cached response and not stored in its place. The selector is a
  // module function whose identity does not change, so it runs again only when the data does and
  // not on each render.
  const query = useQuery({ ...trialBalanceQuery(useStoreId()), select: totalTrialBalance })
  const download = useAppMutation({
    // One writer returns a file and the other a promise of one; awaiting covers both. The trial
    // balance travels with the request, so a refresh that ends meanwhile does not change what is
    // saved.
    mutationFn: async ({ format, trial }: { format: keyof typeof FORMATS; trial: TrialBalance }) =>
      saveFile(await FORMATS[format].write(trial, context)),
    // The messages depend on the input and not on the outcome, so the first argument is ignored
    // and the format is read from the second.
    successToast: (_, { format }) => successToast(FORMATS[format].done),
    errorToast: (_, { format }) => failureToast(FORMATS[format].failed),
  })

  // Only a pending PDF makes the PDF button busy, because a CSV goes through the same mutation and
  // would otherwise set it off too. The detail on the status card compares the difference with 0,
  // as a bare 0 would be rendered as text.
  return (
    <QueryState query={query} loading={<ListRowsSkeleton rows={8} />} errorTitle={LOAD_FAILURES.trialBalance}>
      {(trial) => (
        <>
          <Toolbar>
            <p className="mr-auto text-ink-soft text-sm">{asOfToday(timeZone)}</p>
            <Button icon={<RefreshCw />} busy={query.isFetching} onClick={() => query.refetch()}>
              Refresh
            </Button>
            <DownloadPdfButton
              busy={download.pendingInput?.format === 'pdf'}
              onClick={() => download.mutate({ format: 'pdf', trial })}
            />
            <ExportCsvButton onClick={() => download.mutate({ format: 'csv', trial })} />
          </Toolbar>
          <StatGrid className="lg:grid-cols-3">
            <StatCard
              label="Total Debits"
              value={<span className="text-success-ink">{formatPrice(trial.debits)}</span>}
            />
            <StatCard
              label="Total Credits"
              value={<span className="text-brand-700">{formatPrice(trial.credits)}</span>}
            />
            <StatCard
              label="Balance Status"
              value={<Badge tone={trial.difference ? 'danger' : 'success'}>{trial.status}</Badge>}
              tone="danger"
              detail={trial.difference > 0 && `Difference: ${formatPrice(trial.difference)}`}
            />
          </StatGrid>
          {trial.groups.map((group) => (
            <CategoryBalances key={group.category} {...group} />
          ))}
          <Card flush className="border-line-strong">
            <SidesRow
              title="GRAND TOTAL"
              labels={['Total Debits', 'Total Credits']}
              amounts={[formatPrice(trial.debits), formatPrice(trial.credits)]}
              isTotal
            />
          </Card>
        </>
      )}
    </QueryState>
  )
}

/**
 * Prints one category with its accounts and its two sums, which arrive already worked out. The
 * account code is the key of a row in both layouts, so it has to be unique within the category.
 */
function CategoryBalances({ category, accounts, debits, credits }: TrialBalance['groups'][number]) {
  const { formatPrice } = useCurrency()
  // The width is read in code, so only one of the two layouts is rendered. Styles that merely hid
  // the other would leave each account in the page twice.
  const isWide = useIsWide()
  // In the table, the total's first cell spans the code and the name, which puts the two sums
  // under their debit and credit columns. The narrow layout has no column headings, so there each
  // amount carries its own label.
  return (
    <section className="flex flex-col gap-2">
      <CategoryHeading category={category} count={accounts.length} />
      <Card flush>
        {isWide ? (
          <Table aria-label={`${category} balances`}>
            <thead>
              <tr>
                <TableHeading className="w-32">Account Code</TableHeading>
                <TableHeading>Account Name</TableHeading>
                <TableHeading numeric className="w-44">
                  Debit Balance
                </TableHeading>
                <TableHeading numeric className="w-44">
                  Credit Balance
                </TableHeading>
              </tr>
            </thead>
            <tbody>
              {accounts.map((row) => (
                <tr key={row.account_code}>
                  <TableCell>
                    <CodeChip>{row.account_code}</CodeChip>
                  </TableCell>
                  <TableCell>{row.account_name}</TableCell>
                  <TableCell numeric>
                    <SideAmount amount={row.debit_balance} />
                  </TableCell>
                  <TableCell numeric>
                    <SideAmount amount={row.credit_balance} />
                  </TableCell>
                </tr>
              ))}
              <tr className="font-semibold">
                <TableCell colSpan={2}>{category} Total</TableCell>
                <TableCell numeric>{formatPrice(debits)}</TableCell>
                <TableCell numeric>{formatPrice(credits)}</TableCell>
              </tr>
            </tbody>
          </Table>
        ) : (
          <div className="divide-y divide-line-soft">
            {accounts.map((row) => (
              <SidesRow
                key={row.account_code}
                title={
                  <>
                    <CodeChip>{row.account_code}</CodeChip> {row.account_name}
                  </>
                }
                labels={['Debit Balance', 'Credit Balance']}
                amounts={[
                  <SideAmount key="debit" amount={row.debit_balance} />,
                  <SideAmount key="credit" amount={row.credit_balance} />,
                ]}
              />
            ))}
            <SidesRow
              title={`${category} Total`}
              labels={['Total Debit', 'Total Credit']}
              amounts={[formatPrice(debits), formatPrice(credits)]}
              isTotal
            />
          </div>
        )}
      </Card>
    </section>
  )
}

/** A debit and a credit: labelled under their title on narrow screens, in the tables' columns on wide ones. */
function SidesRow({
  title,
  labels,
  amounts,
  isTotal,
}: {
  /**
   * Content and not plain text, because an account's row puts a code chip before the name.
   */
  title: ReactNode
  /**
   * Also the keys of the two cells, so the labels of one row must differ from each other.
   */
  labels: string[]
  /**
   * Paired with the labels by position: the first amount stands under the first label, so both
   * lists need the same length and order, debit before credit.
   */
  amounts: ReactNode[]
  isTotal?: boolean
}) {
  // On narrow screens the title takes the full width, with the debit at the left and the credit at
  // the right below it. From the medium width on, all three share one line; the labels then
  // disappear from sight but stay for screen readers, which have no column headings to go by here.
  return (
    <div
      className={cn(
        'grid grid-cols-2 gap-y-1 px-5 py-3 text-sm md:grid-cols-[1fr_11rem_10.5rem]',
        isTotal && 'font-semibold',
      )}
    >
      <p className="max-md:col-span-2">{title}</p>
      {labels.map((label, at) => (
        <p key={label} className="tabular-nums last:text-right md:text-right">
          <span className="block font-normal text-ink-faint text-xs md:sr-only">{label}</span>
          {amounts[at]}
        </p>
      ))}
    </div>
  )
}
