/*
 * Writes a totalled trial balance as a CSV or a PDF file. Both follow the same order: the date, a
 * summary, each category with its accounts and total, then the grand total. The sums are taken
 * from the trial balance as given and none is worked out here. The CSV is ready at once, while the
 * PDF comes as a promise because its drawing code is loaded on demand.
 */
import { formatStoreDate } from '@/foundation/locale/dates'
import { serverNow } from '@/foundation/runtime/server-clock'
import { quotedLine, type ReportContext } from '@/shared/reports/report-files'
import type { TableRow } from '@/shared/reports/report-pdf'
import { bookCsv } from '../book-files'
import type { TrialBalance } from './trial-balance-totals'

/**
 * The order is that of the cells in the account rows below, so a column that moves here must move
 * there too.
 */
const HEADINGS = ['Account Code', 'Account Name', 'Debit Balance', 'Credit Balance']

/**
 * The day depends on the zone as well as on the server's clock: 02:00 UTC on 2 January is still 1
 * January in New York.
 */
export const asOfToday = (timeZone: string) => `As of ${formatStoreDate(serverNow(), timeZone)}`

export function trialBalanceCsv(trial: TrialBalance, { formatPrice, timeZone, note }: ReportContext): File {
  // The summary holds formatted prices for reading, while the account rows and totals hold bare
  // numbers. A difference of 0 leaves its row out. A row of empty cells parts each category from
  // what follows.
  const rows = [
    ['Trial Balance'],
    [asOfToday(timeZone)],
    [''],
    ['Summary'],
    ['Total Debits', formatPrice(trial.debits)],
    ['Total Credits', formatPrice(trial.credits)],
    ['Status', trial.status],
    ...(trial.difference ? [['Difference', formatPrice(trial.difference)]] : []),
    [''],
    HEADINGS,
    ...trial.groups.flatMap(({ category, accounts, debits, credits }) => [
      [category, '', '', ''],
      ...accounts.map((row) => [row.account_code, row.account_name, row.debit_balance, row.credit_balance]),
      [`${category} Total`, '', debits, credits],
      ['', '', '', ''],
    ]),
    ['GRAND TOTAL', '', trial.debits, trial.credits],
  ]
  // Each cell is quoted, so a comma in an account's name does not split it into two columns.
  return bookCsv(
    'trial-balance',
    rows.map((cells) => quotedLine(...cells)),
    note,
  )
}

export async function trialBalancePdf(trial: TrialBalance, context: ReportContext): Promise<File> {
  // Imported only when a PDF is asked for. The row type at the top is a type import and so does
  // not load the module early.
  const { INK, MARGIN, ReportPdf, WIDTH } = await import('@/shared/reports/report-pdf')
  const { formatPrice } = context
  // An account with nothing on a side shows a dash there, which makes the side that holds its
  // balance stand out. Totals are printed as prices even when they are 0.
  const side = (amount: number) => (amount > 0 ? formatPrice(amount) : '-')
  const pdf = await ReportPdf.start(context, 'Trial Balance', asOfToday(context.timeZone))
  await pdf.text('Summary', MARGIN, pdf.y + 15, { size: 14, bold: true })
  pdf.y += 25

  // Has three lines when the books balance and four when they do not. The box and the step below
  // it are sized by this count.
  const summary = [
    { text: `Total Debits: ${formatPrice(trial.debits)}`, color: INK.text },
    { text: `Total Credits: ${formatPrice(trial.credits)}`, color: INK.text },
    ...(trial.difference
      ? [
          { text: 'Status: Out of Balance ✗', color: INK.red },
          { text: `Difference: ${formatPrice(trial.difference)}`, color: INK.red },
        ]
      : [{ text: 'Status: Balanced ✓', color: INK.green }]),
  ]
  // Three lines make the box 25 high and four make it 31. The last line then sits 5 above its
  // lower edge in both cases.
  pdf.box(MARGIN, pdf.y - 5, WIDTH - 2 * MARGIN, 7 + 6 * summary.length, {
    fill: INK.pale,
    border: 0.2,
    radius: 3,
  })
  for (const [at, { text, color }] of summary.entries())
    await pdf.text(text, 25, pdf.y + 3 + 6 * at, { size: 10, color })
  // Moves on by 32 for three lines and by 38 for four, which leaves 12 between the box and the
  // table either way.
  pdf.y += 6 * (summary.length - 1) + 20

  await pdf.table({
    columns: [{ width: 30 }, { width: 56 }, { width: 42, numeric: true }, { width: 42, numeric: true }],
    head: { cells: HEADINGS, fill: INK.indigo },
    rows: [
      ...trial.groups.flatMap(({ category, accounts, debits, credits }): TableRow[] => [
        { cells: [category], bold: true, size: 10, fill: INK.pale },
        ...accounts.map((row) => ({
          cells: [row.account_code, row.account_name, side(row.debit_balance), side(row.credit_balance)],
        })),
        { cells: [`${category} Total`, formatPrice(debits), formatPrice(credits)], bold: true },
        { cells: [''] },
      ]),
      {
        cells: ['GRAND TOTAL', formatPrice(trial.debits), formatPrice(trial.credits)],
        bold: true,
        size: 10,
        fill: INK.grey,
      },
    ],
    size: 9,
    padding: 5,
    grid: 0.1,
  })
  return pdf.toFile('trial-balance')
}
