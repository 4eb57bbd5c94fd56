/*
 * Checks that the CSV and the PDF made from one statement say the same and add up. The fixtures
 * start from the accounting rules' own builders and replace only the fields that a test is about.
 * The CSV is read as text, and the PDF is parsed back into text, so the tests see what a reader of
 * the file would see.
 */
import { extractText, getDocumentProxy } from 'unpdf'
import { expect, test, vi } from 'vitest'
import { toBalanceSheet, toCashFlowStatement, toIncomeStatement } from '@/services/accounting/statement-rules'
import { statementCsv } from './statement-csv'
import { statementPdf } from './statement-pdf'
import type { Statement } from './statement-sections'

// The store's zone differs from the UTC of the context below, so a file name dated by the wrong
// zone shows up.
vi.mock('@/foundation/store/open-store', () => ({
  readOpenStore: () => ({ timezone: 'America/New_York' }),
}))

const context = {
  storeName: 'Kahawa',
  timeZone: 'UTC',
  // Without separators or decimals the expected text is easy to foresee: 5000 becomes 'KSh 5000'.
  formatPrice: (amount: number) => `KSh ${amount}`,
}

/**
 * Text taken from a PDF breaks between cells and lines. Folding each run of whitespace into one
 * space lets a label and its amount match as one phrase.
 */
async function textOf(file: File): Promise<string> {
  const pdf = await getDocumentProxy(new Uint8Array(await file.arrayBuffer()))
  return (await extractText(pdf, { mergePages: true })).text.replace(/\s+/g, ' ')
}

test("a file made in the last hours of the year bears that year's date", () => {
  // At this instant it is 1 January 2027 in UTC but still 21:00 on 31 December 2026 in New York.
  vi.setSystemTime('2027-01-01T02:00:00Z')
  const statement: Statement = { kind: 'balance-sheet', ...toBalanceSheet([], '2026-12-31') }
  expect(statementCsv(statement, context).name).toBe('balance-sheet-2026-12-31.csv')
  vi.useRealTimers()
})

test("the equity of a balance sheet's files adds up to its total", async () => {
  // The equity list holds only the capital of 5000, while the total of 6000 includes the net
  // income of 1000. The files must add that income as a row of its own.
  const sheet: Statement = {
    kind: 'balance-sheet',
    ...toBalanceSheet([], '2026-03-31'),
    equity: [
      {
        account_code: '3001',
        account_name: 'Owners Capital',
        current_balance: 5000,
        category: 'EQUITY',
        is_contra: false,
      },
    ],
    netIncome: 1000,
    totalEquity: 6000,
  }
  expect(await statementCsv(sheet, context).text()).toContain(
    '"Owners Capital","5000"\n"Current Period Net Income","1000"\n"Total Equity","6000"',
  )
  expect(await textOf(await statementPdf(sheet, context))).toContain(
    'Owners Capital KSh 5000 Current Period Net Income KSh 1000 Total Equity KSh 6000',
  )
})

test("a cash flow's files have the sections in which money moved, so that they add up", async () => {
  // Of the 900 that came in, 100 is sales and 800 is a manual inflow on a long-term liability,
  // which belongs to financing. Nothing falls under investing, so the files must leave that
  // section out.
  const flow: Statement = {
    kind: 'cash-flow',
    ...toCashFlowStatement(
      {
        closing_balance: 900,
        by_type: { SALE: 100, MANUAL: 800 },
        activities: [
          { account_type: 'LONG_TERM_LIABILITIES', reference_type: 'MANUAL', is_inflow: true, amount: 800 },
        ],
      },
      '2026-03-01',
      '2026-03-31',
    ),
  }
  const csv = await statementCsv(flow, context).text()
  // The class of all characters lets the match run across line breaks, which a plain dot would
  // not.
  expect(csv).toMatch(
    /"Net Operating Cash Flow","100"\n\nFINANCING ACTIVITIES\n[\s\S]*"Loan Proceeds","800"\n/,
  )
  expect(csv).not.toContain('INVESTING')
  const pdf = await textOf(await statementPdf(flow, context))
  expect(pdf).toMatch(/Operating Activities KSh 100 CASH FLOWS FROM FINANCING.* Loan Proceeds KSh 800 /)
  expect(pdf).not.toContain('INVESTING')
})

test("an income statement's files say what new cost prices did to it", async () => {
  // A negative expense is a gain: the -30 on account 5002 must be told as KSh 30 by which the
  // stock's value rose.
  const adjustments = {
    account_code: '5002',
    account_name: 'Inventory Adjustments',
    current_balance: -30,
    category: 'EXPENSE',
    is_contra: false,
  }
  const statement: Statement = {
    kind: 'income-statement',
    ...toIncomeStatement([], '2026-03-01', '2026-03-31'),
    expenses: [adjustments],
  }
  const note =
    'This includes KSh 30 by which counts, deleted products and new cost prices raised the value of your stock'
  expect(await statementCsv(statement, context).text()).toContain(`\n"${note}`)
  expect(await textOf(await statementPdf(statement, context))).toContain(note)
})
