/*
 * Reads the whole filtered ledger and writes it as a CSV or PDF file. Reading comes first and
 * yields one bundle of filter, account and rows, which either writer takes, so both formats
 * describe the same data. The period text and the amount cells come from shared helpers that
 * differ only in the words and the number format passed in.
 */
import { toCsv } from '@/foundation/files/csv'
import { formatStoreDate } from '@/foundation/locale/dates'
import type { ChartAccount } from '@/services/accounting/accounting-records'
import {
  type GeneralLedgerRow,
  getGeneralLedger,
  type LedgerFilter,
} from '@/services/accounting/financial-statements'
import { periodText, quotedLine, type ReportContext } from '@/shared/reports/report-files'
import { accountLabel } from '../account-options'
import { bookCsv } from '../book-files'

/** Small enough for other requests to get their turn on the embedded database. */
const BATCH_SIZE = 2000

/**
 * Closes the headings of both formats, in the order in which amountsOf returns its cells.
 */
const AMOUNTS = ['Debit', 'Credit', 'Balance']
const CSV_HEADINGS = [
  ...['Date', 'Entry Number', 'Reference', 'Document', 'Description', 'Account Code', 'Account'],
  ...AMOUNTS,
]

export interface LedgerExport {
  filter: LedgerFilter
  /**
   * Used for headings only; the filter is what narrows the rows. When undefined, the CSV says "All
   * Accounts" and the PDF title gets no suffix.
   */
  account: ChartAccount | undefined
  rows: GeneralLedgerRow[]
}

export async function readLedgerExport(
  storeId: string,
  filter: LedgerFilter,
  account?: ChartAccount,
): Promise<LedgerExport> {
  // By id: what is posted meanwhile pushes rows that were already read into the next batch.
  const rows = new Map<string, GeneralLedgerRow>()
  // Starts at 1 so that the first batch is read before the real count is known.
  let total = 1
  // With 4500 rows the offsets are 0, 2000 and 4000, and 6000 ends the loop. A count of 0 ends it
  // after one read.
  for (let offset = 0; offset < total; offset += BATCH_SIZE) {
    const { data, count } = await getGeneralLedger(storeId, filter, BATCH_SIZE, offset)
    for (const row of data) rows.set(row.id, row)
    // Taken again from each batch, so the loop reaches further if the ledger grows while it is
    // being read.
    total = count
  }
  return { filter, account, rows: [...rows.values()] }
}

/**
 * Covers four cases: both dates, only a start, only an end, or neither, which gives "All
 * Transactions" whatever the words.
 */
function describePeriod(filter: LedgerFilter, words: { both: string; from: string; until: string }): string {
  if (filter.startDate && filter.endDate) return `${words.both} ${periodText(filter)}`
  if (filter.startDate) return `${words.from} ${formatStoreDate(filter.startDate)}`
  return filter.endDate ? `${words.until} ${formatStoreDate(filter.endDate)}` : 'All Transactions'
}

/**
 * A zero debit or credit leaves its cell blank, while a zero balance is still printed.
 */
const amountsOf = (row: GeneralLedgerRow, money: (amount: number) => string) => [
  row.debit_amount ? money(row.debit_amount) : '',
  row.credit_amount ? money(row.credit_amount) : '',
  money(row.running_balance),
]

/**
 * Each row fills ten cells to match CSV_HEADINGS. Amounts pass through String, so they stay plain
 * numbers without currency formatting.
 */
export function exportGeneralLedgerCsv(
  { filter, account, rows }: LedgerExport,
  { note }: ReportContext,
): File {
  const lines = [
    'General Ledger',
    describePeriod(filter, { both: 'Period:', from: 'From:', until: 'Until:' }),
    account ? toCsv([[`Account: ${accountLabel(account)}`]]) : 'All Accounts',
    '',
    CSV_HEADINGS.join(','),
    ...rows.map((row) =>
      quotedLine(
        formatStoreDate(row.entry_date),
        row.entry_number,
        row.reference_type,
        row.document ?? '',
        row.line_description ?? '',
        row.account_code,
        row.account_name,
        ...amountsOf(row, String),
      ),
    ),
    '',
  ]
  return bookCsv('general-ledger', lines, note)
}

export async function downloadGeneralLedgerPdf(
  { filter, account, rows }: LedgerExport,
  context: ReportContext,
): Promise<File> {
  // Imported on demand, so the PDF code loads only when a PDF is asked for.
  const { INK, MM, ReportPdf } = await import('@/shared/reports/report-pdf')
  const period = describePeriod(filter, { both: 'For the period', from: 'From', until: 'Until' })
  const suffix = account ? ` - Account: ${account.account_code} ${account.account_name}` : ''
  // The table below has eight columns; widths, head cells and row cells have to stay in the same
  // order and number.
  const pdf = await ReportPdf.start(context, 'General Ledger', period + suffix)
  pdf.y = 78
  await pdf.table({
    columns: [
      ...[18, 30, 24, 32, 26].map((width) => ({ width })),
      ...[19, 19, 22].map((width) => ({ width, numeric: true })),
    ],
    head: {
      cells: ['Date', 'Entry', 'Document', 'Description', 'Account', ...AMOUNTS],
      size: 9,
      fill: INK.charcoal,
    },
    rows: rows.map((row, at) => ({
      cells: [
        formatStoreDate(row.entry_date),
        row.entry_number,
        row.document ?? row.reference_type,
        row.line_description ?? '',
        `${row.account_code} ${row.account_name}`,
        ...amountsOf(row, context.formatPrice),
      ],
      fill: at % 2 ? INK.pale : undefined,
    })),
    size: 8,
    padding: 2 / MM,
    margin: 10,
  })
  return pdf.toFile('general-ledger')
}
