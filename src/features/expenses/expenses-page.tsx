/*
 * Puts the expense figures and four tabs on one page, once a store is known. The single add form
 * is kept here, because both the header button and the expenses tab open it.
 */
import { Plus, Store } from 'lucide-react'
import { useState } from 'react'
import { usePermissions } from '@/foundation/auth/use-permissions'
import { useCurrentStore } from '@/foundation/store/use-store'
import { useTabParam } from '@/shared/lists/use-tab-param'
import { Button } from '@/ui/button'
import { EmptyState } from '@/ui/empty-state'
import { PageHeader } from '@/ui/page-header'
import { PageSkeleton } from '@/ui/page-skeleton'
import { TabPanel, Tabs } from '@/ui/tabs'
import { ExpenseCategoriesPanel } from './categories/expense-categories-panel'
import { ExpenseFigures } from './expense-figures'
import { ExpenseForm } from './expense-form'
import { ExpenseTrendsPanel } from './expense-trends-panel'
import { ExpensesTab } from './expenses-tab'
import { RecurringTab } from './recurring/recurring-tab'

/**
 * `as const` keeps the values as literal types instead of plain strings. Each value needs a
 * `TabPanel` of the same value below, or its tab would open nothing.
 */
const TABS = [
  { value: 'expenses', label: 'Expenses' },
  { value: 'categories', label: 'Categories' },
  { value: 'recurring', label: 'Recurring' },
  { value: 'metrics', label: 'Analytics' },
] as const

export default function ExpensesPage() {
  const { storeId, isLoading } = useCurrentStore()
  const [tab, setTab] = useTabParam(TABS)
  // The form is unmounted on closing, so the next opening starts with new state.
  const [isAdding, setIsAdding] = useState(false)
  const mayChange = usePermissions().mayDo('change_expenses')

  // No store id can mean that the store is still loading, so the request to select one appears
  // only after that. The panels below are rendered only with a store selected. Hooks have to stay
  // above these returns, as React needs them to run in the same order on each render.
  if (!storeId) {
    if (isLoading) return <PageSkeleton statCards={5} body="table" />
    return (
      <EmptyState
        icon={<Store />}
        title="No Store Selected"
        description="Please select a store to manage expenses."
      />
    )
  }
  return (
    <div className="flex flex-col gap-4">
      <PageHeader
        title="Expenses Management"
        actions={
          mayChange && (
            <Button variant="primary" icon={<Plus />} onClick={() => setIsAdding(true)}>
              Add Expense
            </Button>
          )
        }
      />
      <ExpenseFigures />
      <Tabs label="Expenses" items={TABS} value={tab} onValueChange={setTab}>
        <TabPanel value="expenses">
          <ExpensesTab onAdd={() => setIsAdding(true)} />
        </TabPanel>
        <TabPanel value="categories">
          <ExpenseCategoriesPanel />
        </TabPanel>
        <TabPanel value="recurring">
          <RecurringTab />
        </TabPanel>
        <TabPanel value="metrics">
          <ExpenseTrendsPanel />
        </TabPanel>
      </Tabs>
      {isAdding && <ExpenseForm onClose={() => setIsAdding(false)} />}
    </div>
  )
}
