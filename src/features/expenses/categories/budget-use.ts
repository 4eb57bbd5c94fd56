/**
 * Works out how far a budget is spent, for one category or for the sums of several, with a rounded
 * percentage, a capped width and a tone.
 */
interface Budgeted {
  budget: number
  spent: number
}

/** A budget of 0 has no percentage, but any spending exceeds it. */
export function budgetUse({ budget, spent }: Budgeted) {
  const exact = budget > 0 ? (spent * 100) / budget : 0
  // Compares the amounts, not the rounded percentage: 100.4 of 100 rounds to 100% but is still
  // exceeded.
  const tone = spent > budget ? 'danger' : exact > 80 ? 'warning' : 'success'
  return {
    percent: Math.round(exact),
    filled: Math.min(exact, 100),
    isExceeded: spent > budget,
    tone,
  } as const
}

/**
 * Sums come first, so large budgets weigh more than small ones; an empty list gives 0% and
 * `success`.
 */
export const totalBudgetUse = (categories: Budgeted[]) =>
  budgetUse({
    budget: categories.reduce((sum, { budget }) => sum + budget, 0),
    spent: categories.reduce((sum, { spent }) => sum + spent, 0),
  })
