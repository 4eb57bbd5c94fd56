/*
 * Draws how much of a category's budget is spent. The width stops at 100%, so past the budget only
 * the colour tells that it is exceeded.
 */
import type { ExpenseCategory } from '@/services/expenses/expense-category-service'
import { cn } from '@/ui/cn'
import { budgetUse } from './budget-use'

/** Decorative: the percentage is shown beside it. */
export function BudgetBar({ category }: { category: ExpenseCategory }) {
  const { filled, isExceeded } = budgetUse(category)
  return (
    <div aria-hidden="true" className="h-1.5 overflow-hidden rounded-full bg-ink/8">
      <div
        className={cn('h-full rounded-full', isExceeded ? 'bg-danger' : 'bg-brand-600')}
        style={{ width: `${filled}%` }}
      />
    </div>
  )
}
