/*
 * Builds the two downloads of the history page: a CSV report that depends on the selected view,
 * and a workbook of all sales. Each is a WriteFile that reads its data, saves the file and returns
 * the toast's text; useExport wraps it with the running state and the progress. The CSV reports
 * follow the page's filter, while the workbook ignores it.
 */
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { openStoreDay } from '@/services/reports/open-store-day'
import { csvOf, downloadCsv, downloadWorkbook, type ExportColumn, sheetOf, VALUES } from './export-files'
import { byUserColumns, marketingColumns, transactionColumns, userAnalyticsColumns } from './history-exports'
import { type HistoryFilter, type HistoryView, historyFileLabel, toSalesFilter } from './history-filter'
import { countMarketing } from './sale-figures'
import { computeUserStats, getAllSales, type ListedSale } from './sales-history-service'
import { useExport, type WriteFile } from './use-export'

/**
 * One count above zero is enough: counts of 0, 0 and 1 make it a marketing sale, all zeros don't.
 */
const hasMarketing = (sale: ListedSale) => Object.values(countMarketing(sale)).some((count) => count > 0)

/** The files of the history page. Each reads all sales that it is about, also those beyond the page shown. */
export function useHistoryExports(filter: HistoryFilter, view: HistoryView) {
  const timeZone = useStoreTimezone()
  const label = historyFileLabel(filter)
  // Evaluated when an export runs, not on render, but with the filter and view of the render that
  // created it.
  const currentFilter = () => toSalesFilter(filter, view)

  // Makes the writer for a report with one row per sale. The name goes into the file's name, the
  // subject into the toast. An empty result still produces a file and reports 0.
  const salesCsv =
    (name: string, columns: readonly ExportColumn<ListedSale>[], subject = 'transactions'): WriteFile =>
    async (id, onProgress) => {
      const sales = await getAllSales(id, currentFilter(), onProgress)
      downloadCsv(csvOf(sales, columns), `${name}-${label}.csv`)
      return `${sales.length} ${subject} exported to CSV`
    }
  const exportTransactionsCsv = salesCsv('transactions', transactionColumns(timeZone))
  const exportByUserCsv = salesCsv('transactions-by-user', byUserColumns(timeZone))
  const exportMarketingCsv = salesCsv(
    'marketing-analytics',
    marketingColumns(timeZone),
    'marketing transactions',
  )
  // Has one row per person instead of per sale. It takes no progress callback, so the count that
  // useExport gives stays at 0 while it runs.
  const exportUserAnalyticsCsv: WriteFile = async (id) => {
    const people = await computeUserStats(id, currentFilter())
    downloadCsv(csvOf(people, userAnalyticsColumns()), `user-analytics-${label}.csv`)
    return `${people.length} users' analytics exported to CSV`
  }
  /** All sales there are, whatever the page shows. */
  const exportTransactionsWorkbook: WriteFile = async (id, onProgress) => {
    // The empty filter is what makes the workbook cover all sales. The people are computed before
    // the sales are read, so progress starts to count only after that first step.
    const people = await computeUserStats(id, {})
    const sales = await getAllSales(id, {}, onProgress)
    const marketing = sales.filter(hasMarketing)
    const sheets = [
      sheetOf('All Transactions', sales, transactionColumns(timeZone, VALUES)),
      sheetOf('By User', sales, byUserColumns(timeZone, VALUES)),
      sheetOf('User Analytics', people, userAnalyticsColumns(VALUES)),
      sheetOf('Marketing Analytics', marketing, marketingColumns(timeZone, '', VALUES)),
    ]
    await downloadWorkbook(sheets, `transactions-report-all-${openStoreDay()}.xlsx`)
    return `Excel file with ${sales.length} transactions, ${people.length} users, and ${marketing.length} marketing transactions exported across 4 sheets.`
  }

  // The keys have to cover each HistoryView, since the view picks the writer. Both useExport calls
  // below run on every render, and each keeps its own state, so one button's progress doesn't show
  // on the other.
  const reports = {
    all: exportTransactionsCsv,
    'by-user': exportByUserCsv,
    analytics: exportUserAnalyticsCsv,
    marketing: exportMarketingCsv,
  }
  return { report: useExport(reports[view]), workbook: useExport(exportTransactionsWorkbook) }
}
