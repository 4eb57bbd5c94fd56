/*
 * Draws the expense sums of the chosen range as two charts, and below them compares the spending
 * of each category with its budget. The sums follow the shared expense scope, which `RangeSelect`
 * changes; the categories depend on the store alone, so a new range leaves the budget card as it
 * is. Each query has its own `QueryState`, so one can load or fail while the other is shown.
 */
import { useQuery } from '@tanstack/react-query'
import { ChartColumn, ChartLine } from 'lucide-react'
import { useState } from 'react'
import { formatDayOfMonth, formatStoreDate } from '@/foundation/locale/dates'
import { useCurrency } from '@/foundation/money/use-currency'
import { useStoreId } from '@/foundation/store/use-store'
import { expenseCategoriesQuery } from '@/services/expenses/expense-category-service'
import { expenseSumsQuery } from '@/services/expenses/expense-service'
import { QueryState } from '@/shared/lists/query-state'
import { useChartLinks } from '@/shared/lists/use-chart-links'
import { Button } from '@/ui/button'
import { Card } from '@/ui/card'
import { Chart } from '@/ui/chart'
import { EmptyState } from '@/ui/empty-state'
import { PageSkeleton } from '@/ui/page-skeleton'
import { Toolbar } from '@/ui/toolbar'
import { BudgetBar } from './categories/budget-bar'
import { budgetUse } from './categories/budget-use'
import { RangeSelect } from './range-select'
import { useExpenseScope } from './use-expense-scope'

/**
 * Used by both charts: `key` names the field of a row that holds the value. Being outside the
 * component, the array stays the same object from render to render.
 */
const SERIES = [{ key: 'amount', label: 'Amount' }]

export function ExpenseTrendsPanel() {
  const storeId = useStoreId()
  const { formatPrice } = useCurrency()
  // `deleted: false` has to come after the spread to override the flag in the scope. The charts
  // then leave deleted expenses out even while the list is set to show them.
  const sums = useQuery(expenseSumsQuery(storeId, { ...useExpenseScope().scope, deleted: false }))
  const categories = useQuery(expenseCategoriesQuery(storeId))
  const links = useChartLinks()
  // Switches the trend chart only. The button shows the icon and name of the kind it would switch
  // to, not of the current one.
  const [isLine, setIsLine] = useState(false)

  // A trend row links to the list narrowed to its own day, by giving the same date as `from` and
  // `to`. The distribution chart grows with its rows, at 28 per category and no less than 300: 10
  // categories would need 280 and get 300, while 20 get 560.
  return (
    <div className="flex flex-col gap-4">
      <Toolbar>
        <RangeSelect />
        <Button icon={isLine ? <ChartColumn /> : <ChartLine />} onClick={() => setIsLine(!isLine)}>
          {`Switch to ${isLine ? 'Bar' : 'Line'} Chart`}
        </Button>
      </Toolbar>
      <QueryState
        query={sums}
        loading={<PageSkeleton statCards={0} body="charts" showHeaderAction={false} />}
        errorTitle="Failed to load expenses for the selected date range."
      >
        {({ trend, distribution }) => (
          <div className="grid gap-4 lg:grid-cols-2">
            <Chart
              title="Expense Trends"
              kind={isLine ? 'line' : 'bar'}
              rows={trend.map(({ date, amount }) => ({
                date,
                amount,
                to: `/expenses?from=${date}&to=${date}`,
              }))}
              labels={{ category: formatDayOfMonth, heading: formatStoreDate }}
              links={links}
              category="date"
              series={SERIES}
              format={formatPrice}
              height={300}
            />
            <Chart
              title="Category Distribution"
              kind="horizontal-bar"
              rows={distribution}
              category="category"
              series={SERIES}
              format={formatPrice}
              height={Math.max(300, distribution.length * 28)}
            />
          </div>
        )}
      </QueryState>
      <Card
        title="Budget vs Actual by Category"
        description="This calendar month, paid and approved expenses"
      >
        <QueryState query={categories} empty={<EmptyState title="No categories yet" />}>
          {(rows) => (
            <ul className="grid gap-x-8 gap-y-4 text-sm tabular-nums md:grid-cols-2">
              {rows.map((category) => (
                <li key={category.id} className="flex min-w-0 flex-col gap-1.5">
                  <p className="flex justify-between gap-3 font-medium">
                    <span className="truncate">{category.name}</span>
                    <span>{budgetUse(category).percent}%</span>
                  </p>
                  <BudgetBar category={category} />
                  <p className="flex justify-between gap-3 text-ink-soft text-xs">
                    <span>Spent: {formatPrice(category.spent)}</span>
                    <span>Budget: {formatPrice(category.budget)}</span>
                  </p>
                </li>
              ))}
            </ul>
          )}
        </QueryState>
      </Card>
    </div>
  )
}
