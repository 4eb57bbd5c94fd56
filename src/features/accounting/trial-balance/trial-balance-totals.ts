/*
 * Adds up trial balance rows into debit and credit totals, for the whole list and again for each
 * category. The list counts as balanced when its two totals agree to the cent.
 */
import { roundToCents } from '@/foundation/money/money'
import type { TrialBalanceRow } from '@/services/accounting/financial-statements'
import { sumOf } from '@/services/accounting/statement-rules'
import { grouped } from '@/ui/grouped'

export type TrialBalance = ReturnType<typeof totalTrialBalance>

const totalsOf = (rows: TrialBalanceRow[]) => ({
  debits: sumOf(rows, (row) => row.debit_balance),
  credits: sumOf(rows, (row) => row.credit_balance),
})

export function totalTrialBalance(rows: TrialBalanceRow[]) {
  const totals = totalsOf(rows)
  // Rounding removes floating-point residue: 0.1 + 0.2 against 0.3 leaves 0, which is falsy and so
  // reads as Balanced.
  const difference = roundToCents(Math.abs(totals.debits - totals.credits))
  const groups = grouped(rows.map((row) => ({ ...row, group: row.category }))).map(
    ([category, accounts]) => ({
      category,
      accounts,
      ...totalsOf(accounts),
    }),
  )
  return { ...totals, difference, status: difference ? 'Out of Balance' : 'Balanced', groups }
}
