/*
 * Lays out the recurring expenses area: a header with the actions, and tabs for the templates and
 * the calendar. Users who may change expenses can start a run over the due templates or open the
 * form for a new one. The result of a run is turned into a toast by runMessage.
 */
import { Play, Plus } from 'lucide-react'
import { useState } from 'react'
import { usePermissions } from '@/foundation/auth/use-permissions'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { processRecurringExpenses } from '@/services/expenses/recurring-expense-service'
import { useTabParam } from '@/shared/lists/use-tab-param'
import { Button } from '@/ui/button'
import { TabPanel, Tabs } from '@/ui/tabs'
import { EXPENSES_AND_BOOKS } from '../outdated-queries'
import { RecurringExpenseCalendar } from './recurring-expense-calendar'
import { RecurringExpenseForm } from './recurring-expense-form'
import { RecurringExpenseTemplateList } from './recurring-expense-template-list'
import { PROCESSING_FAILED, runMessage } from './run-message'

/**
 * Declared as const so that the values keep their literal types.
 */
const TABS = [
  { value: 'templates', label: 'Templates' },
  { value: 'calendar', label: 'Calendar' },
] as const

export function RecurringTab() {
  const [tab, setTab] = useTabParam(TABS, 'recurring')
  // The form is mounted only while this is true, so each new template starts with empty fields and
  // its own id.
  const [isAdding, setIsAdding] = useState(false)
  const mayChange = usePermissions().mayDo('change_expenses')
  // A run that completes goes through runMessage, even if templates in it failed.
  // PROCESSING_FAILED here covers the case where the call itself fails.
  const run = useStoreMutation({
    mutationFn: processRecurringExpenses,
    invalidates: EXPENSES_AND_BOOKS,
    successToast: runMessage,
    errorToast: PROCESSING_FAILED,
  })
  // Used twice, in the header and in the empty list, with both opening the same form. Without the
  // permission it is false, which renders nothing.
  const addButton = mayChange && (
    <Button icon={<Plus />} onClick={() => setIsAdding(true)}>
      New Recurring Expense
    </Button>
  )
  return (
    <div className="flex flex-col gap-2">
      <div className="flex flex-wrap items-center gap-2">
        <h2 className="grow font-semibold text-base max-sm:w-full">Recurring Expenses</h2>
        {mayChange && (
          <>
            <Button icon={<Play />} busy={run.isPending} onClick={() => run.mutate()}>
              {run.isPending ? 'Processing...' : 'Process Due Expenses'}
            </Button>
            {addButton}
          </>
        )}
      </div>
      <Tabs label="Recurring expenses" items={TABS} value={tab} onValueChange={setTab}>
        <TabPanel value="templates">
          <RecurringExpenseTemplateList addButton={addButton} />
        </TabPanel>
        <TabPanel value="calendar">
          <RecurringExpenseCalendar />
        </TabPanel>
      </Tabs>
      {isAdding && <RecurringExpenseForm onClose={() => setIsAdding(false)} />}
    </div>
  )
}
