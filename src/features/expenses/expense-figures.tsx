/*
 * Sums up the store's expenses in a row of cards fed by three independent queries: expense sums,
 * categories and recurring templates. Only the sums follow the scope of the current filters; the
 * other two are asked for by store alone. Each card waits for its own query, so one failure leaves
 * the rest readable, and a single notice below offers to retry what failed.
 */
import { useQuery } from '@tanstack/react-query'
import { useCurrency } from '@/foundation/money/use-currency'
import { useStoreId } from '@/foundation/store/use-store'
import { expenseCategoriesQuery } from '@/services/expenses/expense-category-service'
import { expenseSumsQuery } from '@/services/expenses/expense-service'
import { recurringTemplatesQuery } from '@/services/expenses/recurring-expense-service'
import { useStoreToday } from '@/services/reports/use-store-today'
import { ExtrasFailure } from '@/shared/lists/extras-failure'
import { StatCard, StatGrid } from '@/ui/stat-card'
import { totalBudgetUse } from './categories/budget-use'
import { isDue } from './recurring/schedule-status'
import { useExpenseScope } from './use-expense-scope'

/**
 * Takes the place of a figure whose query ended without data, so that a failure is not read as
 * zero.
 */
const UNKNOWN = '—'

export function ExpenseFigures() {
  const storeId = useStoreId()
  const { formatPrice } = useCurrency()
  const { scope, range } = useExpenseScope()
  const sums = useQuery(expenseSumsQuery(storeId, scope))
  const categories = useQuery(expenseCategoriesQuery(storeId))
  const templates = useQuery(recurringTemplatesQuery(storeId))
  const today = useStoreToday()
  // Stays undefined until the templates are there, which the card treats like 0: neutral tone and
  // the plain detail.
  const due = templates.data?.filter((template) => isDue(template, today)).length
  // isError is also true after a failed refresh that still has older data, so figures and notice
  // can show together. A retry refetches these queries and leaves the others alone.
  const failedQueries = [sums, categories, templates].filter(({ isError }) => isError)

  // Counts fall back with ?? and not ||, because a true 0 has to show as 0. With 5 templates, 3 of
  // them active and 1 due, the last card shows 3 in the warning tone, and its detail speaks of 1
  // due.
  return (
    <>
      <StatGrid className="lg:grid-cols-5">
        <StatCard
          label="Total Expenses"
          loading={sums.isPending}
          value={sums.data ? formatPrice(sums.data.total) : UNKNOWN}
          detail={scope.deleted ? 'Deleted expenses' : (range?.label ?? 'Custom dates')}
        />
        <StatCard
          label="Budget Utilization"
          loading={categories.isPending}
          value={categories.data ? `${totalBudgetUse(categories.data).percent}%` : UNKNOWN}
          detail="Of total budget"
        />
        <StatCard
          label="Pending Approvals"
          loading={sums.isPending}
          value={sums.data?.pending ?? UNKNOWN}
          detail="Requires attention"
          tone={sums.data?.pending ? 'warning' : 'neutral'}
        />
        <StatCard
          label="Categories"
          loading={categories.isPending}
          value={categories.data?.length ?? UNKNOWN}
          detail="Active categories"
        />
        <StatCard
          label="Recurring Templates"
          loading={templates.isPending}
          value={templates.data?.filter(({ is_active }) => is_active).length ?? UNKNOWN}
          detail={due ? `${due} due: process them under Recurring` : 'Active templates'}
          tone={due ? 'warning' : 'neutral'}
        />
      </StatGrid>
      {failedQueries.length > 0 && (
        <ExtrasFailure onRetry={() => Promise.all(failedQueries.map(({ refetch }) => refetch()))}>
          Failed to load expenses data. Please try again.
        </ExtrasFailure>
      )}
    </>
  )
}
