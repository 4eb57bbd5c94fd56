/*
 * Gives a loaded statement its type and turns its accounts and cash movements into titled sections
 * of labels and amounts. The screen and the PDF print these sections as they are. The CSV has its
 * own layout but shares the rules on added income, revalued stock and sections without movement,
 * so a change to one of those reaches it too. Amounts leave here as numbers, and whoever prints
 * them picks the format.
 */
import { formatStoreDate } from '@/foundation/locale/dates'
import type {
  BalanceSheet,
  CashFlowLine,
  CashFlowStatement,
  IncomeStatement,
  StatementLine,
} from '@/services/accounting/statement-rules'
import { periodText } from '@/shared/reports/report-files'

/**
 * Each shape carries its kind, so a check of the kind is enough for the compiler to know which
 * fields are there.
 */
export type Statement =
  | ({ kind: 'income-statement' } & IncomeStatement)
  | ({ kind: 'balance-sheet' } & BalanceSheet)
  | ({ kind: 'cash-flow' } & CashFlowStatement)

export type StatementKind = Statement['kind']

/**
 * Holds the dates for all kinds at once: the balance sheet uses the last one, the other two use
 * the period.
 */
export interface StatementDates {
  startDate: string
  endDate: string
  asOfDate: string
}

/**
 * A tuple, so that a total can be passed as the last two arguments of a helper and collected again
 * by a rest parameter.
 */
export type Figure = [label: string, amount: number]

/** What the screen and the PDF print of a statement's section. */
export interface Section {
  title: string
  lines: Figure[]
  total: Figure
}

export const subtitleOf = (statement: Statement) =>
  statement.kind === 'balance-sheet'
    ? `As of ${formatStoreDate(statement.asOfDate)}`
    : `For the period ${periodText(statement)}`

/** A contra account shows the amount that it takes off; every other account keeps its sign. */
const accountFigure = ({ account_name, current_balance, is_contra }: StatementLine): Figure =>
  is_contra ? [`Less: ${account_name}`, 0 - current_balance] : [account_name, current_balance]

/**
 * A contra account with a balance of 200 gives a 'Less:' row of -200. Subtracting from 0 keeps an
 * empty one at 0, where a minus sign would make it -0.
 */
const accounts = (title: string, lines: StatementLine[], ...total: Figure): Section => ({
  title,
  lines: lines.map(accountFigure),
  total,
})

/**
 * Amounts keep their sign, so an outflow stays negative.
 */
const activities = (kind: string, lines: CashFlowLine[], total: number): Section => ({
  title: `CASH FLOWS FROM ${kind.toUpperCase()} ACTIVITIES`,
  lines: lines.map(({ description, amount }) => [description, amount]),
  total: [`Net Cash from ${kind} Activities`, total],
})

export const incomeSections = (statement: IncomeStatement) => ({
  revenue: accounts('REVENUE', statement.revenue, 'Total Revenue', statement.totalRevenue),
  expenses: accounts('EXPENSES', statement.expenses, 'Total Expenses', statement.totalExpenses),
})

/** What is on Inventory Adjustments. */
export const revaluationOf = ({ expenses }: IncomeStatement) =>
  expenses.find(({ account_code }) => account_code === '5002')?.current_balance

/** The period's income is on no account yet, and the total holds it. */
export const equityOf = ({ equity, netIncome }: BalanceSheet): StatementLine[] =>
  netIncome
    ? [
        ...equity,
        {
          account_code: '',
          account_name: 'Current Period Net Income',
          current_balance: netIncome,
          category: 'EQUITY',
          is_contra: false,
        },
      ]
    : equity

/**
 * Equity goes through equityOf because the bare list can fall short of the total: with 5000 of
 * capital and 1000 of income, only the added row makes it 6000. An income of 0 adds no row.
 */
export const balanceSections = (sheet: BalanceSheet) => ({
  assets: accounts('ASSETS', sheet.assets, 'Total Assets', sheet.totalAssets),
  liabilities: accounts('LIABILITIES', sheet.liabilities, 'Total Liabilities', sheet.totalLiabilities),
  equity: accounts('EQUITY', equityOf(sheet), 'Total Equity', sheet.totalEquity),
})

/** The files leave out a section in which no money moved. */
export const hasMoved = (lines: CashFlowLine[]) => lines.some(({ amount }) => amount !== 0)

/**
 * Builds all three sections whether money moved or not. Leaving one out is up to the caller: the
 * PDF does so, the screen does not.
 */
export const cashFlowSections = (flow: CashFlowStatement) => ({
  operating: activities('Operating', flow.operatingActivities, flow.netOperatingCashFlow),
  investing: activities('Investing', flow.investingActivities, flow.netInvestingCashFlow),
  financing: activities('Financing', flow.financingActivities, flow.netFinancingCashFlow),
})
