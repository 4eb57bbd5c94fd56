/*
 * Writes a loaded statement as the lines of a CSV file. The statement's kind picks the layout, two
 * small helpers build the titled blocks, and the lines go to the books' common CSV writer together
 * with the context's note. Amounts in the rows stay plain numbers without currency; the price
 * format serves only the sentence about revalued stock.
 */
import { formatStoreDate } from '@/foundation/locale/dates'
import type { CashFlowLine, StatementLine } from '@/services/accounting/statement-rules'
import { periodText, quotedLine, type ReportContext } from '@/shared/reports/report-files'
import { revaluedStockNote } from '@/shared/reports/revalued-stock'
import { bookCsv } from '../book-files'
import { equityOf, type Figure, hasMoved, revaluationOf, type Statement } from './statement-sections'

/**
 * Starts with an empty line that parts the block from what stands above. The total comes as the
 * last two arguments and is written as given, not summed from the lines.
 */
const section = (title: string, lines: StatementLine[], ...total: Figure) => [
  '',
  title,
  'Account,Amount',
  ...lines.map((line) => quotedLine(line.account_name, line.current_balance)),
  quotedLine(...total),
]

/**
 * The kind is used twice: 'Operating' gives the heading 'OPERATING ACTIVITIES' and the total 'Net
 * Operating Cash Flow'.
 */
const activities = (kind: string, lines: CashFlowLine[], total: number) => [
  '',
  `${kind.toUpperCase()} ACTIVITIES`,
  'Description,Amount',
  ...lines.map((line) => quotedLine(line.description, line.amount)),
  quotedLine(`Net ${kind} Cash Flow`, total),
]

function linesOf(statement: Statement, formatPrice: ReportContext['formatPrice']): string[] {
  switch (statement.kind) {
    case 'income-statement': {
      // The note is empty when there is nothing to tell, and then adds no line.
      const revalued = revaluedStockNote(revaluationOf(statement), formatPrice)
      return [
        'Income Statement',
        `Period: ${periodText(statement)}`,
        ...section('REVENUE', statement.revenue, 'Total Revenue', statement.totalRevenue),
        ...section('EXPENSES', statement.expenses, 'Total Expenses', statement.totalExpenses),
        '',
        quotedLine('NET INCOME', statement.netIncome),
        ...(revalued ? [quotedLine(revalued)] : []),
      ]
    }
    case 'balance-sheet':
      return [
        'Balance Sheet',
        `As of: ${formatStoreDate(statement.asOfDate)}`,
        ...section('ASSETS', statement.assets, 'Total Assets', statement.totalAssets),
        ...section('LIABILITIES', statement.liabilities, 'Total Liabilities', statement.totalLiabilities),
        ...section('EQUITY', equityOf(statement), 'Total Equity', statement.totalEquity),
      ]
    // Operating activities are written even without lines. The other two depend on their lines and
    // not on their net: amounts of 50 and -50 net to 0, yet their section stays.
    case 'cash-flow':
      return [
        'Cash Flow Statement',
        `Period: ${periodText(statement)}`,
        ...activities('Operating', statement.operatingActivities, statement.netOperatingCashFlow),
        ...(hasMoved(statement.investingActivities)
          ? activities('Investing', statement.investingActivities, statement.netInvestingCashFlow)
          : []),
        ...(hasMoved(statement.financingActivities)
          ? activities('Financing', statement.financingActivities, statement.netFinancingCashFlow)
          : []),
        '',
        quotedLine('Net Cash Change', statement.netCashFlow),
        quotedLine('Beginning Cash Balance', statement.beginningCashBalance),
        quotedLine('Ending Cash Balance', statement.endingCashBalance),
      ]
  }
}

export const statementCsv = (statement: Statement, { note, formatPrice }: ReportContext) =>
  bookCsv(statement.kind, [...linesOf(statement, formatPrice), ''], note)
