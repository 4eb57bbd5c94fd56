import type { Database } from '@/foundation/backend/database'
import { roundToCents } from '@/foundation/money/money'

/** One account with its postings summed for a period: see `app.ledger_sums`. */
export type LedgerSum = Database['public']['Functions']['get_ledger_sums']['Returns'][number]

/** How cash and bank accounts moved in a period: see `get_cash_flow`. */
export type CashFlow = Database['public']['Functions']['get_cash_flow']['Returns']

export interface StatementLine {
  account_code: string
  account_name: string
  /** Signed: the lines of a section add up to its total. */
  current_balance: number
  category: string
  /** A revenue account that reduces revenue, such as discounts. */
  is_contra: boolean
}

export interface CashFlowLine {
  description: string
  amount: number
}

export type IncomeStatement = ReturnType<typeof toIncomeStatement>
export type BalanceSheet = ReturnType<typeof toBalanceSheet>
export type CashFlowStatement = ReturnType<typeof toCashFlowStatement>

/** Account types, as each section of the cash flow statement counts them. */
const EQUIPMENT = ['FIXED_ASSETS']
const LOANS = ['LONG_TERM_LIABILITIES']
const OWNERS = ['EQUITY', 'RETAINED_EARNINGS']

/** The kinds of entry that record expenses. */
const EXPENSES = ['EXPENSE', 'EXPENSE_ADJUSTMENT']

/** `|| 0` turns -0, which would be printed with its sign, into 0. */
const cents = (amount: number) => roundToCents(amount) || 0

export function sumOf<Row>(rows: readonly Row[], amountOf: (row: Row) => number): number {
  return cents(rows.reduce((total, row) => total + amountOf(row), 0))
}

const totalOf = (lines: StatementLine[]) => sumOf(lines, (line) => line.current_balance)

const isContraRevenue = (account: LedgerSum) =>
  account.category === 'REVENUE' &&
  (account.normal_balance === 'DEBIT' ||
    account.type_name.includes('CONTRA') ||
    account.account_code === '4004' ||
    /return|discount/i.test(account.account_name))

const isListed = (account: LedgerSum) =>
  account.is_active || account.has_postings || account.opening_balance !== 0

function linesOf(sums: LedgerSum[], category: string, amountOf: (account: LedgerSum) => number) {
  return sums
    .filter((account) => account.category === category && isListed(account))
    .map(
      (account): StatementLine => ({
        account_code: account.account_code,
        account_name: account.account_name,
        current_balance: cents(amountOf(account)),
        category,
        is_contra: isContraRevenue(account),
      }),
    )
}

/** Closing entries are left out: they move what was earned to equity. */
export function toIncomeStatement(sums: LedgerSum[], startDate: string, endDate: string) {
  const revenue = linesOf(sums, 'REVENUE', (account) => -account.earned_net_debit)
  const expenses = linesOf(sums, 'EXPENSE', (account) => account.earned_net_debit)
  const totalRevenue = totalOf(revenue)
  const totalExpenses = totalOf(expenses)
  const netIncome = cents(totalRevenue - totalExpenses)
  return { revenue, expenses, totalRevenue, totalExpenses, netIncome, startDate, endDate }
}

export const startOfYear = (date: string) => `${date.slice(0, 4)}-01-01`

const incomeAccounts = (sums: LedgerSum[]) =>
  sums.filter(({ category }) => category === 'REVENUE' || category === 'EXPENSE')

/**
 * An account's income that is not in equity yet, of the earlier years and of this one. A closing entry may bear a date
 * after the year that it closes, so what it moves is taken from the earlier years first.
 */
function unclosedIncomeOf({ net_debit, earned_net_debit, closing_net_debit }: LedgerSum) {
  const earlier = net_debit - closing_net_debit
  const moved = earned_net_debit - net_debit
  const movedOfEarlier =
    earlier * moved < 0 ? Math.sign(moved) * Math.min(Math.abs(moved), Math.abs(earlier)) : 0
  return { earlier: earlier + movedOfEarlier, current: moved - movedOfEarlier - earned_net_debit }
}

/** What earlier years earned and no closing entry has moved to an equity account; no line when that is nothing. */
function unclosedIncome(sums: LedgerSum[]): StatementLine[] {
  const current_balance = sumOf(incomeAccounts(sums), (account) => unclosedIncomeOf(account).earlier)
  if (!current_balance) return []
  const account_name = "Prior Years' Net Income"
  return [{ account_code: '', account_name, current_balance, category: 'EQUITY', is_contra: false }]
}

/** Takes the sums of the year up to the date. */
export function toBalanceSheet(sums: LedgerSum[], asOfDate: string) {
  const creditBalance = (account: LedgerSum) => -account.closing_net_debit
  const assets = linesOf(sums, 'ASSET', (account) => account.closing_net_debit)
  const liabilities = linesOf(sums, 'LIABILITY', creditBalance)
  const equity = [...linesOf(sums, 'EQUITY', creditBalance), ...unclosedIncome(sums)]
  // Less what a closing entry has moved to equity.
  const netIncome = sumOf(incomeAccounts(sums), (account) => cents(unclosedIncomeOf(account).current))
  return {
    assets,
    liabilities,
    equity,
    totalAssets: totalOf(assets),
    totalLiabilities: totalOf(liabilities),
    totalEquity: cents(totalOf(equity) + netIncome),
    netIncome,
    asOfDate,
  }
}

export function toCashFlowStatement(cash: CashFlow, startDate: string, endDate: string) {
  const movedBy = (...types: string[]) => sumOf(types, (type) => cash.by_type[type] ?? 0)
  const activity = (description: string, accountTypes: string[], isInflow: boolean): CashFlowLine => ({
    description,
    amount: sumOf(
      cash.activities.filter((row) => row.is_inflow === isInflow && accountTypes.includes(row.account_type)),
      (row) => row.amount,
    ),
  })
  const investingActivities = [
    activity('Purchase of Equipment', EQUIPMENT, false),
    activity('Sale of Equipment', EQUIPMENT, true),
  ]
  const financingActivities = [
    activity('Owner Contributions', OWNERS, true),
    activity('Owner Withdrawals', OWNERS, false),
    activity('Loan Proceeds', LOANS, true),
    activity('Loan Repayments', LOANS, false),
  ]
  const sales = movedBy('SALE')
  const expenses = cents(
    movedBy(...EXPENSES) -
      sumOf(
        cash.activities.filter((row) => EXPENSES.includes(row.reference_type)),
        (row) => row.amount,
      ),
  )

  const netCashFlow = movedBy(...Object.keys(cash.by_type))
  const netInvestingCashFlow = sumOf(investingActivities, (line) => line.amount)
  const netFinancingCashFlow = sumOf(financingActivities, (line) => line.amount)
  const netOperatingCashFlow = cents(netCashFlow - netInvestingCashFlow - netFinancingCashFlow)
  const otherMovement = cents(netOperatingCashFlow - sales - expenses)
  const operatingActivities: CashFlowLine[] = [
    { description: 'Cash from Sales', amount: sales },
    { description: 'Cash for Expenses', amount: expenses },
    ...(otherMovement ? [{ description: 'Other Cash Movements', amount: otherMovement }] : []),
  ]
  const endingCashBalance = cents(cash.closing_balance)
  return {
    operatingActivities,
    investingActivities,
    financingActivities,
    netOperatingCashFlow,
    netInvestingCashFlow,
    netFinancingCashFlow,
    netCashFlow,
    beginningCashBalance: cents(endingCashBalance - netCashFlow),
    endingCashBalance,
    startDate,
    endDate,
  }
}
