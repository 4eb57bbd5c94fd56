/*
 * Shows a loaded statement on screen as a card with a heading, its dates and its figures. The kind
 * of the statement decides the layout, and the sections come ready from the shared section
 * builders, so this code only places and formats them. A small table prints each section, and a
 * ruled line prints the results that stand outside the sections.
 */
import type { ReactNode } from 'react'
import { useCurrency } from '@/foundation/money/use-currency'
import { RevaluedStock } from '@/shared/reports/revalued-stock'
import { Card } from '@/ui/card'
import { Balance } from '../book-parts'
import {
  balanceSections,
  cashFlowSections,
  incomeSections,
  revaluationOf,
  type Section,
  type Statement,
  subtitleOf,
} from './statement-sections'

/**
 * The heading comes from the caller, while the line below it is derived from the dates in the
 * statement itself, so it names the period that was loaded even if the filters have changed since.
 */
export function StatementView({ title, statement }: { title: string; statement: Statement }) {
  return (
    <Card>
      <header className="pb-4 text-center">
        <h3 className="font-semibold text-base text-ink">{title}</h3>
        <p className="text-ink-soft text-sm">{subtitleOf(statement)}</p>
      </header>
      <Figures statement={statement} />
    </Card>
  )
}

/**
 * Shared by all three layouts, so that a section has the same greatest width and spacing in each
 * of them.
 */
const COLUMN = 'mx-auto flex w-full max-w-2xl flex-col gap-5 text-sm'

function Figures({ statement }: { statement: Statement }) {
  const { formatPrice } = useCurrency()
  // The note on revalued stock gets the balance of account 5002 as a loss: a positive one lowered
  // the income, and a negative one such as -30 raised it. Without that account it gets undefined.
  if (statement.kind === 'income-statement') {
    const { revenue, expenses } = incomeSections(statement)
    return (
      <div className={COLUMN}>
        <SectionTable {...revenue} />
        <SectionTable {...expenses} />
        <Result label="NET INCOME">
          <Balance amount={statement.netIncome} />
        </Result>
        <RevaluedStock loss={revaluationOf(statement)} />
      </div>
    )
  }
  // On large screens assets stand on the left and what finances them on the right; on smaller ones
  // the columns stack in that order. The closing sum is worked out here, as the statement has no
  // field for it.
  if (statement.kind === 'balance-sheet') {
    const { assets, liabilities, equity } = balanceSections(statement)
    return (
      <div className="grid gap-x-10 gap-y-5 lg:grid-cols-2">
        <div className={COLUMN}>
          <SectionTable {...assets} />
        </div>
        <div className={COLUMN}>
          <SectionTable {...liabilities} />
          <SectionTable {...equity} />
          <Result label="Total Liabilities & Equity">
            {formatPrice(statement.totalLiabilities + statement.totalEquity)}
          </Result>
        </div>
      </div>
    )
  }
  // Investing and financing stay on screen even when no money moved, unlike in the files. Their
  // zero lines show a dash instead of a price.
  const { operating, investing, financing } = cashFlowSections(statement)
  return (
    <div className={COLUMN}>
      <SectionTable {...operating} />
      <SectionTable {...investing} dashesZeros />
      <SectionTable {...financing} dashesZeros />
      <div className="flex flex-col gap-2">
        <Result label="NET CHANGE IN CASH">
          <Balance amount={statement.netCashFlow} />
        </Result>
        <p className="flex justify-between gap-4 text-ink-soft">
          Cash at Beginning of Period{' '}
          <span className="whitespace-nowrap text-ink tabular-nums">
            {formatPrice(statement.beginningCashBalance)}
          </span>
        </p>
        <Result label="CASH AT END OF PERIOD">{formatPrice(statement.endingCashBalance)}</Result>
      </div>
    </div>
  )
}

/**
 * The dash is for single lines only: a line of 0 prints '-', while a total of 0 is still printed
 * as a price. Operating lines do not ask for dashes, so a 0 there is a price too.
 */
function SectionTable({ title, lines, total, dashesZeros }: Section & { dashesZeros?: boolean }) {
  const { formatPrice } = useCurrency()
  // Lines and total share these classes, so their digits are equally wide and stand under each
  // other.
  const amountCell = 'whitespace-nowrap py-1.5 pl-4 text-right text-ink tabular-nums'
  return (
    <table className="w-full text-left">
      <caption className="border-line border-b pb-1.5 text-left font-semibold text-ink-faint text-xs tracking-wide">
        {title}
      </caption>
      <tbody>
        {lines.map(([label, amount], at) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: two accounts may share a name, and rows hold no state.
          <tr key={at}>
            <th scope="row" className="wrap-anywhere py-1.5 font-normal text-ink-soft">
              {label}
            </th>
            <td className={amountCell}>{dashesZeros && amount === 0 ? '-' : formatPrice(amount)}</td>
          </tr>
        ))}
        <tr className="border-line border-t font-semibold">
          <th scope="row" className="py-1.5 font-semibold text-ink">
            {total[0]}
          </th>
          <td className={amountCell}>{formatPrice(total[1])}</td>
        </tr>
      </tbody>
    </table>
  )
}

/**
 * Takes its amount as content and not as a number, so that a caller can pass either a balance
 * component or a formatted price.
 */
function Result({ label, children }: { label: string; children: ReactNode }) {
  return (
    <p className="flex justify-between gap-4 border-line-strong border-t-2 pt-2 font-semibold text-ink sm:text-base">
      {label} <span className="whitespace-nowrap tabular-nums">{children}</span>
    </p>
  )
}
