import { expect } from 'vitest'
import { backendClient } from '@/foundation/backend/backend-client'
import { unwrap } from '@/foundation/backend/unwrap'
import { getChartOfAccounts, updateAccount } from '@/services/accounting/accounting-records'
import { getBalanceSheet, getIncomeStatement } from '@/services/accounting/financial-statements'
import { postJournalEntryAtomic } from '@/services/accounting/posting-engine'
import { sumOf } from '@/services/accounting/statement-rules'
import { loadProfitAnalysis } from '@/services/reports/profit-service'
import { amountBetween, dateOf, type Month } from './month.ts'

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

/** All that the statements say of the days from `first` to `last`. */
async function statementsOf(month: Month, first: number, last: number) {
  const [startDate, endDate] = [dateOf(month, first), dateOf(month, last)]
  const { totalAssets, totalLiabilities, totalEquity } = await getBalanceSheet(endDate, month.storeId)
  const { bottomLine } = await loadProfitAnalysis(month.storeId, { startDate, endDate, channel: 'both' })
  const { revenue, expenses, netIncome } = await getIncomeStatement(startDate, endDate, month.storeId)
  return {
    balances: { totalAssets, totalLiabilities, totalEquity },
    income: { revenue, expenses, netIncome },
    profit: bottomLine?.net_profit,
  }
}

/** With `direction` -1 the amounts leave their accounts, and with 1 they come back. */
async function postClosing(month: Month, day: number, moved: Map<string, number>, direction: 1 | -1) {
  const accounts = await getChartOfAccounts(month.storeId)
  await postJournalEntryAtomic(
    month.storeId,
    {
      entry_date: dateOf(month, day),
      entry_number: `JE-${crypto.randomUUID()}`,
      description: 'Closing',
      reference_type: 'CLOSING',
      reference_id: null,
      status: 'POSTED',
    },
    [...moved].map(([code, amount], at) => ({
      account_id: accounts.find(({ account_code }) => account_code === code)?.id ?? '',
      description: 'Closed',
      debit_amount: Math.max(0, direction * amount),
      credit_amount: Math.max(0, -direction * amount),
      line_number: at + 1,
    })),
  )
}

/** Moves all that was earned up to a day to equity. The figures of the days before stay as they are. */
export async function closeBooks(month: Month, day: number): Promise<void> {
  const { storeId, closings } = month
  const first = (closings.at(-1)?.day ?? -1) + 1
  const before = await statementsOf(month, first, day)

  const earned = async () =>
    unwrap(
      await backendClient.rpc('get_ledger_sums', {
        p_store_id: storeId,
        p_start_date: null,
        p_end_date: dateOf(month, day),
      }),
    ).filter(
      ({ category, closing_net_debit }) =>
        ['REVENUE', 'EXPENSE'].includes(category) && closing_net_debit !== 0,
    )
  const accounts = await earned()
  const profit = -sumOf(accounts, ({ closing_net_debit }) => closing_net_debit)
  const moved = new Map([
    ...accounts.map(({ account_code, closing_net_debit }) => [account_code, closing_net_debit] as const),
    ['3002', profit],
  ])
  await postClosing(month, day, moved, -1)

  expect.soft(await earned(), 'left after closing').toEqual([])
  const closing = { day, first, statements: await statementsOf(month, first, day), moved }
  closings.push(closing)
  expect.soft(closing.statements, 'figures after closing').toEqual(before)
}

/** Takes the last closing back, so that the figures of its days can change again. */
export async function reopenBooks(month: Month): Promise<void> {
  const closing = month.closings.pop()
  if (!closing) throw new Error('The books are open.')
  await postClosing(month, closing.day, closing.moved, 1)
}

/** Whatever was corrected since, a closed period says what it said when it was closed. */
export async function checkClosed(month: Month): Promise<void> {
  for (const { first, day, statements } of month.closings)
    expect.soft(await statementsOf(month, first, day), `closed on day ${day}`).toEqual(statements)
}
