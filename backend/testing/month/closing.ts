import { expect } from 'vitest'
import { getChartOfAccounts, updateAccount } from '@/services/accounting/accounting-records'
import {
  getBalanceSheet,
  getIncomeStatement,
  getTrialBalance,
} from '@/services/accounting/financial-statements'
import { postJournalEntryAtomic } from '@/services/accounting/posting-engine'
import { sumOf } from '@/services/accounting/statement-rules'
import { loadProfitAnalysis } from '@/services/reports/profit-service'
import { amountBetween, type Month } from './month.ts'

/** What the owners had put into the bank before the books were opened. */
export async function openBalances(month: Month): Promise<void> {
  const opening_balance = amountBetween(month, 100, 900)
  for (const account of await getChartOfAccounts(month.storeId)) {
    if (['1002', '3001'].includes(account.account_code))
      await updateAccount(account.id, { opening_balance }, month.storeId)
  }
  month.tally.openingBank = opening_balance
  month.tally.bank += opening_balance
}

/** Moves all that was earned to equity. The period's own figures stay as they are. */
export async function checkClosing({ storeId }: Month, startDate: string, endDate: string): Promise<void> {
  const figures = async () => {
    const { totalAssets, totalEquity } = await getBalanceSheet(endDate, storeId)
    const analysis = await loadProfitAnalysis(storeId, { startDate, endDate, channel: 'both' })
    const income = await getIncomeStatement(startDate, endDate, storeId)
    return { totalAssets, totalEquity, income, bottomLine: analysis.bottomLine }
  }
  const before = await figures()

  const accounts = await getChartOfAccounts(storeId)
  const idOf = (code: string) => accounts.find(({ account_code }) => account_code === code)?.id ?? ''
  const earned = async () =>
    (await getTrialBalance(storeId)).filter(
      ({ category, debit_balance, credit_balance }) =>
        ['REVENUE', 'EXPENSE'].includes(category) && debit_balance + credit_balance > 0,
    )
  const lines = (await earned()).map((account, at) => ({
    account_id: idOf(account.account_code),
    description: 'Closed',
    debit_amount: account.credit_balance,
    credit_amount: account.debit_balance,
    line_number: at + 1,
  }))
  const profit = sumOf(lines, (line) => line.debit_amount - line.credit_amount)
  const retained = {
    account_id: idOf('3002'),
    description: 'Retained',
    debit_amount: Math.max(0, -profit),
    credit_amount: Math.max(0, profit),
    line_number: lines.length + 1,
  }
  const header = {
    entry_date: endDate,
    description: 'Closing',
    reference_id: null,
    status: 'POSTED',
  } as const
  await postJournalEntryAtomic(storeId, { ...header, entry_number: 'JE-1', reference_type: 'CLOSING' }, [
    ...lines,
    retained,
  ])

  expect.soft(await earned(), 'left after closing').toEqual([])
  expect.soft(await figures(), 'figures after closing').toEqual(before)
}
