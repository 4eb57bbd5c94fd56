/*
 * Shows what recurring expenses are due in the next 60 days and which instances wait for approval,
 * in two tabs fed by one query. The upcoming ones go to `CalendarView`, which groups them by day
 * for the month grid and opens a dialog for the day that is pressed. The pending ones go to
 * `PendingApprovals`, which approves them one by one and invalidates the expense and book queries.
 * Both views build their rows from `Line`.
 */
import { useQuery } from '@tanstack/react-query'
import { Clock } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { usePermissions } from '@/foundation/auth/use-permissions'
import { useCurrency } from '@/foundation/money/use-currency'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { formatCount } from '@/foundation/text/plural'
import { shiftDate } from '@/services/expenses/recurrence'
import {
  approveRecurringExpenseInstance,
  type PendingRecurringInstance,
  recurringCalendarQuery,
  type UpcomingRecurringExpense,
} from '@/services/expenses/recurring-expense-service'
import { useStoreToday } from '@/services/reports/use-store-today'
import { QueryState } from '@/shared/lists/query-state'
import { Badge, StatusBadge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { Card } from '@/ui/card'
import { Dialog } from '@/ui/dialog'
import { EmptyState } from '@/ui/empty-state'
import { TabPanel, Tabs } from '@/ui/tabs'
import { EXPENSES_AND_BOOKS } from '../outdated-queries'
import { type DueDay, dueByDay, formatLongDay, formatMonth, formatShortDay } from './calendar-days'
import { MonthGrid } from './month-grid'

/**
 * Goes into the query and into the text of the calendar card, so the two agree. Paging through the
 * months is not held to this window.
 */
const DAYS_AHEAD = 60
/**
 * Shortens the list under the calendar only; the grid gets all upcoming expenses.
 */
const LISTED_UPCOMING = 5
const LINES = 'divide-y divide-line-soft'

export function RecurringExpenseCalendar() {
  const query = useQuery(recurringCalendarQuery(useStoreId(), useStoreToday(), DAYS_AHEAD))
  // Kept above `QueryState`, so the chosen tab outlasts a return to the loading or error display.
  const [tab, setTab] = useState<'calendar' | 'pending'>('calendar')
  return (
    <QueryState
      query={query}
      errorTitle="Failed to load recurring expense data"
      loading={
        <p role="status" className="py-16 text-center text-ink-soft">
          Loading calendar...
        </p>
      }
    >
      {({ upcoming, pending }) => (
        <Tabs
          label="Calendar"
          value={tab}
          onValueChange={setTab}
          items={[
            { value: 'calendar', label: 'Calendar View' },
            { value: 'pending', label: `Pending Approvals (${pending.length})` },
          ]}
        >
          <TabPanel value="calendar">
            <CalendarView upcoming={upcoming} />
          </TabPanel>
          <TabPanel value="pending">
            <PendingApprovals pending={pending} />
          </TabPanel>
        </Tabs>
      )}
    </QueryState>
  )
}

interface LineProps {
  name: string
  detail: ReactNode
  amount: number
  /**
   * Small text below the amount. Its paragraph is rendered even when this is left out, as it is
   * for pending approvals.
   */
  underAmount?: ReactNode
  icon?: ReactNode
  children: ReactNode
}

/**
 * A row with its name on the left and its amount on the right, followed by `children`, which is a
 * badge or a button here. It renders an `li`, so it has to stand in a list.
 */
function Line({ name, detail, amount, underAmount, icon, children }: LineProps) {
  const { formatPrice } = useCurrency()
  return (
    <li className="flex flex-wrap items-center justify-end gap-3 py-2.5 text-sm">
      {icon}
      <div className="wrap-anywhere min-w-32 flex-1">
        <p className="font-medium">{name}</p>
        <p className="text-ink-soft text-xs">{detail}</p>
      </div>
      <div className="text-right tabular-nums">
        <p className="font-medium">{formatPrice(amount)}</p>
        <p className="text-ink-soft text-xs">{underAmount}</p>
      </div>
      {children}
    </li>
  )
}

function CalendarView({ upcoming }: { upcoming: UpcomingRecurringExpense[] }) {
  const { formatPrice } = useCurrency()
  const today = useStoreToday()
  // Cuts today to the first of its month: "2027-01-20" gives "2027-01-01", the form that
  // `MonthGrid` expects. Moving by whole months from a first day always lands on another first, as
  // every month has one. Today sets only the starting month, so a later change of day does not
  // move the calendar.
  const [month, setMonth] = useState(`${today.slice(0, 7)}-01`)
  // Holds the whole entry that was pressed, not just its date, so the open dialog keeps its
  // content if the data is refreshed. Null means closed.
  const [day, setDay] = useState<DueDay | null>(null)
  // The list takes `dates[0]` as the next due date, which relies on `upcoming_dates` being in
  // ascending order; with no dates the detail stays blank. In the dialog the rows are keyed by
  // template id, so a template should occur once per day at most.
  return (
    <div className="flex flex-col gap-4">
      <Card title="Recurring Expenses Calendar" description={`Due dates of the next ${DAYS_AHEAD} days`}>
        <div className="mb-3 flex items-center justify-between gap-2">
          <Button size="sm" onClick={() => setMonth(shiftDate(month, { months: -1 }))}>
            Previous
          </Button>
          <p aria-live="polite" className="font-medium">
            {formatMonth(month)}
          </p>
          <Button size="sm" onClick={() => setMonth(shiftDate(month, { months: 1 }))}>
            Next
          </Button>
        </div>
        <MonthGrid month={month} due={dueByDay(upcoming)} onOpen={setDay} />
      </Card>
      <Card title="Upcoming Recurring Expenses">
        {upcoming.length === 0 && <EmptyState title="No recurring expenses scheduled" />}
        <ul className={LINES}>
          {upcoming.slice(0, LISTED_UPCOMING).map(({ template, upcoming_dates: dates }) => (
            <Line
              key={template.id}
              name={template.name}
              detail={dates[0] && `Next: ${formatShortDay(dates[0])}`}
              amount={template.amount}
              underAmount={`${dates.length} upcoming`}
            >
              <Badge>{template.frequency}</Badge>
            </Line>
          ))}
        </ul>
      </Card>
      {day && (
        <Dialog title={formatLongDay(day.date)} onClose={() => setDay(null)}>
          <p className="font-semibold text-2xl tabular-nums">{formatPrice(day.total)}</p>
          <p className="text-ink-soft text-sm">{formatCount(day.templates.length, 'recurring expense')}</p>
          <ul className={LINES}>
            {day.templates.map(({ id, name, description, amount, payment_method, frequency }) => (
              <Line key={id} name={name} detail={description} amount={amount} underAmount={payment_method}>
                <Badge>{frequency}</Badge>
              </Line>
            ))}
          </ul>
        </Dialog>
      )}
    </div>
  )
}

/**
 * Keeps no copy of the instances: an approved one leaves the list when a new `pending` arrives
 * without it.
 */
function PendingApprovals({ pending }: { pending: PendingRecurringInstance[] }) {
  const mayChange = usePermissions().mayDo('change_expenses')
  const approve = useStoreMutation({
    // Takes the whole instance although the service needs only its id, because the success toast
    // reads the template's name from the same input.
    mutationFn: (storeId, { id }: PendingRecurringInstance) => approveRecurringExpenseInstance(storeId, id),
    invalidates: EXPENSES_AND_BOOKS,
    // The first argument is the result, which is not needed here; the second is the instance that
    // was passed to `mutate`.
    successToast: (_, { template }) => `Approved: ${template.name}`,
    errorToast: 'Failed to approve recurring expense',
  })
  return (
    <Card title="Pending Approvals">
      {pending.length === 0 && <EmptyState title="No pending approvals" />}
      <ul className={LINES}>
        {pending.map((instance) => {
          // Marks only the row that is being approved. With nothing pending, the optional chain
          // gives undefined, which matches no id.
          const isBusy = approve.pendingInput?.id === instance.id
          return (
            <Line
              key={instance.id}
              icon={<Clock aria-hidden="true" className="size-4 text-warning-ink" />}
              name={instance.template.name}
              detail={`Due: ${formatShortDay(instance.due_date)}`}
              amount={instance.amount}
            >
              <StatusBadge tone="warning">{instance.status}</StatusBadge>
              {mayChange && (
                <Button size="sm" data-deliberate busy={isBusy} onClick={() => approve.mutate(instance)}>
                  {isBusy ? 'Approving...' : 'Approve'}
                </Button>
              )}
            </Line>
          )
        })}
      </ul>
    </Card>
  )
}
