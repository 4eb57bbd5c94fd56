import { extractText, getDocumentProxy } from 'unpdf'
import { expect, test, vi } from 'vitest'
import { toBalanceSheet } from '@/services/accounting/statement-rules'
import { statementCsv } from './statement-csv'
import { statementPdf } from './statement-pdf'
import type { Statement } from './statement-sections'

vi.mock('@/foundation/store/open-store', () => ({
  readOpenStore: () => ({ timezone: 'America/New_York' }),
}))

test("a file made in the last hours of the year bears that year's date", () => {
  vi.setSystemTime('2027-01-01T02:00:00Z')
  const statement: Statement = { kind: 'balance-sheet', ...toBalanceSheet([], '2026-12-31') }
  expect(statementCsv(statement).name).toBe('balance-sheet-2026-12-31.csv')
  vi.useRealTimers()
})

test("the equity of a balance sheet's files adds up to its total", async () => {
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
  expect(await statementCsv(sheet).text()).toContain(
    '"Owners Capital","5000"\n"Current Period Net Income","1000"\n"Total Equity","6000"',
  )
  const file = await statementPdf(sheet, {
    storeName: 'Kahawa',
    timeZone: 'UTC',
    formatPrice: (amount: number) => `KSh ${amount}`,
  })
  const { text } = await extractText(await getDocumentProxy(new Uint8Array(await file.arrayBuffer())), {
    mergePages: true,
  })
  expect(text.replace(/\s+/g, ' ')).toContain(
    'Owners Capital KSh 5000 Current Period Net Income KSh 1000 Total Equity KSh 6000',
  )
})
