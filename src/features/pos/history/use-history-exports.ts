import { useState } from 'react'
import { useCurrentStore } from '@/foundation/use-store'
import { useStoreTimezone } from '@/foundation/use-store-timezone'
import { toast } from '@/ui/toast'
import { csvOf, downloadCsv, downloadWorkbook, sheetOf } from './export-files'
import {
  byUserColumns,
  marketingColumns,
  transactionColumns,
  USER_ANALYTICS_COLUMNS,
} from './history-exports'
import { type HistoryFilter, type HistoryView, historyFileLabel, toSalesFilter } from './history-filter'
import { countMarketing } from './sale-figures'
import { computeUserStats, getAllSales, type ListedSale } from './sales-history-service'

const hasMarketing = (sale: ListedSale) => Object.values(countMarketing(sale)).some((count) => count > 0)

/** The files of the history page. Each reads all sales that it is about, also those beyond the page shown. */
export function useHistoryExports(filter: HistoryFilter, view: HistoryView) {
  const { storeId } = useCurrentStore()
  const timeZone = useStoreTimezone()
  const [running, setRunning] = useState<{ file: 'report' | 'workbook'; read: number } | null>(null)

  const run = async (file: 'report' | 'workbook', write: (storeId: string) => Promise<string>) => {
    if (!storeId) return
    setRunning({ file, read: 0 })
    try {
      toast({ title: 'Export Successful', description: await write(storeId), variant: 'success' })
    } catch {
      toast({
        title: 'Export Failed',
        description: 'The sales could not be read. Please try again.',
        variant: 'destructive',
      })
    }
    setRunning(null)
  }

  const label = historyFileLabel(filter)
  const wanted = () => toSalesFilter(filter, view)
  const onProgress = (read: number) => setRunning((now) => now && { ...now, read })

  const exportSales = async (id: string, name: string, columns: Parameters<typeof csvOf<ListedSale>>[1]) => {
    const sales = await getAllSales(id, wanted(), onProgress)
    downloadCsv(csvOf(sales, columns), `${name}-${label}.csv`)
    return sales.length
  }
  const exportTransactionsCsv = async (id: string) =>
    `${await exportSales(id, 'transactions', transactionColumns(timeZone))} transactions exported to CSV`
  const exportByUserCsv = async (id: string) =>
    `${await exportSales(id, 'transactions-by-user', byUserColumns(timeZone))} transactions exported to CSV`
  const exportMarketingCsv = async (id: string) =>
    `${await exportSales(id, 'marketing-analytics', marketingColumns(timeZone))} marketing transactions exported to CSV`
  const exportUserAnalyticsCsv = async (id: string) => {
    const people = await computeUserStats(id, wanted())
    downloadCsv(csvOf(people, USER_ANALYTICS_COLUMNS), `user-analytics-${label}.csv`)
    return `${people.length} users' analytics exported to CSV`
  }
  const exportTransactionsWorkbook = async (id: string) => {
    const people = await computeUserStats(id, wanted())
    const sales = await getAllSales(id, {}, onProgress)
    const marketing = sales.filter(hasMarketing)
    const sheets = [
      sheetOf('All Transactions', sales, transactionColumns(timeZone)),
      sheetOf('By User', sales, byUserColumns(timeZone)),
      sheetOf('User Analytics', people, USER_ANALYTICS_COLUMNS),
      sheetOf('Marketing Analytics', marketing, marketingColumns(timeZone, '')),
    ]
    await downloadWorkbook(sheets, `transactions-report-${label}.xlsx`)
    return `Excel file with ${sales.length} transactions, ${people.length} users, and ${marketing.length} marketing transactions exported across 4 sheets.`
  }

  const reports = {
    all: exportTransactionsCsv,
    'by-user': exportByUserCsv,
    analytics: exportUserAnalyticsCsv,
    marketing: exportMarketingCsv,
  }
  return {
    running,
    downloadReport: () => run('report', reports[view]),
    downloadAll: () => run('workbook', exportTransactionsWorkbook),
  }
}
