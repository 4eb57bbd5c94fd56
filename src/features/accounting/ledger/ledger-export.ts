import { toCsv } from '@/foundation/files/csv'
import { formatStoreDate } from '@/foundation/locale/dates'
import type { ChartAccount } from '@/services/accounting/accounting-records'
import {
  type GeneralLedgerRow,
  getGeneralLedger,
  type LedgerFilter,
} from '@/services/accounting/financial-statements'
import { csvFile, periodText, quotedLine, type ReportContext } from '@/shared/reports/report-files'
import { accountLabel } from '../account-options'

const FILTERED_LIMIT = 10_000
const UNFILTERED_LIMIT = 100_000
/** Small enough for other requests to get their turn on the embedded database. */
const BATCH_SIZE = 2000

const HEADINGS = ['Date', 'Reference', 'Description', 'Account', 'Debit', 'Credit', 'Balance']

export interface LedgerExport {
  filter: LedgerFilter
  account: ChartAccount | undefined
  rows: GeneralLedgerRow[]
  /** Set when more rows match than an export holds. */
  cutNotice?: string
}

export async function readLedgerExport(
  storeId: string,
  filter: LedgerFilter,
  account?: ChartAccount,
): Promise<LedgerExport> {
  const limit = Object.values(filter).some(Boolean) ? FILTERED_LIMIT : UNFILTERED_LIMIT
  // By id: what is posted meanwhile pushes rows that were already read into the next batch.
  const rows = new Map<string, GeneralLedgerRow>()
  let total = 1
  for (let offset = 0; offset < Math.min(total, limit); offset += BATCH_SIZE) {
    const { data, count } = await getGeneralLedger(storeId, filter, BATCH_SIZE, offset)
    for (const row of data) rows.set(row.id, row)
    total = count
  }
  const cutNotice =
    total > limit
      ? `Only the newest ${rows.size} of ${total} records are included. Choose a shorter period for the rest.`
      : undefined
  return { filter, account, rows: [...rows.values()], cutNotice }
}

function describePeriod(filter: LedgerFilter, words: { both: string; from: string; until: string }): string {
  if (filter.startDate && filter.endDate) return `${words.both} ${periodText(filter)}`
  if (filter.startDate) return `${words.from} ${formatStoreDate(filter.startDate)}`
  return filter.endDate ? `${words.until} ${formatStoreDate(filter.endDate)}` : 'All Transactions'
}

const cellsOf = (row: GeneralLedgerRow, money: (amount: number) => string) => [
  formatStoreDate(row.entry_date),
  row.reference_type,
  row.line_description ?? '',
  row.account_name,
  row.debit_amount ? money(row.debit_amount) : '',
  row.credit_amount ? money(row.credit_amount) : '',
  money(row.running_balance),
]

export function exportGeneralLedgerCsv({ filter, account, rows, cutNotice }: LedgerExport): File {
  const lines = [
    'General Ledger',
    describePeriod(filter, { both: 'Period:', from: 'From:', until: 'Until:' }),
    account ? toCsv([[`Account: ${accountLabel(account)}`]]) : 'All Accounts',
    cutNotice ?? '',
    HEADINGS.join(','),
    ...rows.map((row) => quotedLine(...cellsOf(row, String))),
  ]
  return csvFile('general-ledger', `${lines.join('\n')}\n`)
}

export async function downloadGeneralLedgerPdf(
  { filter, account, rows, cutNotice }: LedgerExport,
  context: ReportContext,
): Promise<File> {
  const { INK, MM, ReportPdf, WIDTH } = await import('@/shared/reports/report-pdf')
  const period = describePeriod(filter, { both: 'For the period', from: 'From', until: 'Until' })
  const suffix = account ? ` - Account: ${account.account_code} ${account.account_name}` : ''
  const pdf = await ReportPdf.start(context, 'General Ledger', period + suffix)
  if (cutNotice) await pdf.text(cutNotice, WIDTH / 2, 68, { size: 10, color: INK.red, align: 'center' })
  pdf.y = 78
  await pdf.table({
    columns: [
      ...[20, 34, 34, 30].map((width) => ({ width })),
      ...[23, 23, 26].map((width) => ({ width, numeric: true })),
    ],
    head: { cells: HEADINGS, size: 9, fill: INK.charcoal },
    rows: rows.map((row, at) => ({
      cells: cellsOf(row, context.formatPrice),
      fill: at % 2 ? INK.pale : undefined,
    })),
    size: 8,
    padding: 2 / MM,
    margin: 10,
  })
  return pdf.toFile('general-ledger')
}
