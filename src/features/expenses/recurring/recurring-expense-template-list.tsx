/*
 * Shows the store's recurring expense templates as cards and lets users with the right permission
 * edit, pause, activate or delete them. One query supplies the templates, and each card derives
 * its status badge from the template and the store's current day. Pausing and deleting go through
 * two mutations that name the recurring queries as outdated, while editing puts the template into
 * state, which mounts the form. Deleting first waits for an answer from the confirm dialog, which
 * is rendered beside the list.
 */
import { useQuery } from '@tanstack/react-query'
import { Pause, Pencil, Play, Repeat, Trash2 } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { usePermissions } from '@/foundation/auth/use-permissions'
import { formatStoreDate } from '@/foundation/locale/dates'
import { useCurrency } from '@/foundation/money/use-currency'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { RECURRING_FREQUENCY_OPTIONS } from '@/services/expenses/recurrence'
import {
  deleteRecurringExpenseTemplate,
  type RecurringExpenseTemplate,
  recurringTemplatesQuery,
  updateRecurringExpenseTemplate,
} from '@/services/expenses/recurring-expense-service'
import { useStoreToday } from '@/services/reports/use-store-today'
import { firstStep } from '@/shared/lists/first-step'
import { QueryState } from '@/shared/lists/query-state'
import { StatusBadge } from '@/ui/badge'
import { EmptyState } from '@/ui/empty-state'
import { IconButton } from '@/ui/icon-button'
import { Skeleton } from '@/ui/skeleton'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { CardLine, ItemCard } from '../item-card'
import { RecurringExpenseForm } from './recurring-expense-form'
import { scheduleStatus } from './schedule-status'

/**
 * Shared by the loading skeletons and the real list, so that the layout stays the same when the
 * data arrives.
 */
const GRID = 'grid gap-3 md:grid-cols-2'

/**
 * The button comes from the parent, which also owns the dialog it opens. Here it is used for the
 * empty state only, and it may be false when the user lacks the permission.
 */
export function RecurringExpenseTemplateList({ addButton }: { addButton: ReactNode }) {
  const query = useQuery(recurringTemplatesQuery(useStoreId()))
  const { formatPrice } = useCurrency()
  // The store's day, which is what the due dates are measured against.
  const today = useStoreToday()
  // confirmDelete asks the question and dialog is the element that shows it, so dialog has to be
  // rendered below or the question would have no place to appear.
  const { confirmDelete, dialog } = useConfirmDialog()
  // Holds the template as it was when Edit was pressed, and the form takes it as the starting
  // point for its edits. Null means that no form is mounted, so each opening starts with fresh
  // form state.
  const [editedTemplate, setEditedTemplate] = useState<RecurringExpenseTemplate | null>(null)
  // Without this permission the cards are shown without their buttons.
  const mayChange = usePermissions().mayDo('change_expenses')

  // Receives just the id and the new is_active, so the other fields of the template are not part
  // of the request.
  const toggle = useStoreMutation({
    mutationFn: updateRecurringExpenseTemplate,
    invalidates: [['expenses', 'recurring']],
    // Reads the updated template that the service returns, because the input carries no name. The
    // wording follows the state after the change: is_active true gives "Activated".
    successToast: ({ name, is_active }) => `${is_active ? 'Activated' : 'Paused'} recurring expense: ${name}`,
    errorToast: 'Failed to update recurring expense template',
  })
  const remove = useStoreMutation({
    // Takes the whole template although the service needs only the id, because the toast needs the
    // name as well.
    mutationFn: (storeId, { id }: RecurringExpenseTemplate) => deleteRecurringExpenseTemplate(storeId, id),
    invalidates: [['expenses', 'recurring']],
    // The name is taken from the second argument, the input, as the record is gone by then.
    successToast: (_, { name }) => `Deleted recurring expense: ${name}`,
    errorToast: 'Failed to delete recurring expense template',
  })

  // A plain function called by map, not a component, so it must not use hooks. What it needs from
  // them is read above.
  const card = (template: RecurringExpenseTemplate) => {
    const { id, name, frequency, is_active } = template
    // Worked out on each render, so the badge changes with the store's day without a new request.
    const status = scheduleStatus(template, today)
    // The delete request is sent only after a confirmed answer; declining leaves everything as it
    // was.
    const askToDelete = async () => {
      const effect = 'Its expenses that wait for approval are dropped. Those already recorded stay.'
      if (await confirmDelete(`recurring expense: ${name}`, { noun: 'template', permanent: true, effect }))
        remove.mutate(template)
    }
    // A button shows as busy only on the card whose id matches the pending input, so pausing one
    // template doesn't mark the others. A frequency that matches no known option is shown as its
    // raw value.
    return (
      <ItemCard
        key={id}
        title={name}
        description={template.description}
        actions={
          mayChange && (
            <>
              <IconButton
                size="sm"
                label="Edit template"
                icon={<Pencil />}
                onClick={() => setEditedTemplate(template)}
              />
              <IconButton
                size="sm"
                label={is_active ? 'Pause template' : 'Activate template'}
                icon={is_active ? <Pause /> : <Play />}
                busy={toggle.pendingInput?.id === id}
                onClick={() => toggle.mutate({ id, is_active: !is_active })}
              />
              <IconButton
                size="sm"
                label="Delete template"
                icon={<Trash2 />}
                busy={remove.pendingInput?.id === id}
                onClick={askToDelete}
              />
            </>
          )
        }
      >
        <CardLine label="Amount">{formatPrice(template.amount)}</CardLine>
        <CardLine label="Frequency">
          {RECURRING_FREQUENCY_OPTIONS.find(({ value }) => value === frequency)?.label ?? frequency}
        </CardLine>
        <CardLine label="Next Due">{formatStoreDate(template.next_due_date)}</CardLine>
        <CardLine label="Status">
          <StatusBadge tone={status.tone}>{status.label}</StatusBadge>
        </CardLine>
        {template.approval_required && <CardLine label="Approval">Required</CardLine>}
      </ItemCard>
    )
  }

  // The edit form and the confirm dialog sit outside QueryState, so they don't depend on whether
  // the list is loading, empty or filled.
  return (
    <>
      <QueryState
        query={query}
        errorTitle="Failed to load recurring expense templates"
        loading={
          <div role="status" aria-label="Loading" className={GRID}>
            {[1, 2, 3, 4].map((card) => (
              <Skeleton key={card} className="h-44 rounded-xl" />
            ))}
          </div>
        }
        empty={
          <EmptyState
            icon={<Repeat />}
            title="No Recurring Expenses"
            description="Enter rent, subscriptions and the like once. On each due date, Process Due Expenses records them."
            action={firstStep(addButton, 'Add your first recurring expense')}
          />
        }
      >
        {(templates) => <ul className={GRID}>{templates.map(card)}</ul>}
      </QueryState>
      {editedTemplate && (
        <RecurringExpenseForm template={editedTemplate} onClose={() => setEditedTemplate(null)} />
      )}
      {dialog}
    </>
  )
}
