/*
 * Creates an expense or edits one, along with its custom fields. Submitting runs in steps: the
 * custom fields are checked and their panel saved, then the expense is stored, and then flush is
 * called with the expense's id. Storing takes one of three routes: create, plain update, or a
 * status call for the first attempt to mark an existing expense as paid. The form library holds
 * the values, while the component itself keeps the id, the category name being typed and the mark
 * of a payment attempt for as long as it is mounted.
 */
import { useRef, useState } from 'react'
import { formatStoreDate } from '@/foundation/locale/dates'
import { newId } from '@/foundation/runtime/new-id'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import {
  createExpense,
  type Expense,
  type ExpenseInput,
  getExpense,
  updateExpense,
  updateExpenseStatus,
} from '@/services/expenses/expense-service'
import { getStoreDay } from '@/services/reports/report-periods'
import { CustomFieldsPanel, type CustomFieldsPanelHandle } from '@/shared/custom-fields/custom-fields-panel'
import { useCustomFieldsForm } from '@/shared/custom-fields/use-custom-fields-form'
import { DateField, MoneyField, SelectField, TextareaField, TextField } from '@/shared/forms/fields'
import { FormDialog } from '@/shared/forms/form-dialog'
import { mergedEdits } from '@/shared/forms/merged-edits'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { moneyText } from '@/ui/money-text'
import { useNotify } from '@/ui/use-notify'
import { useWhileShown } from '@/ui/use-while-shown'
import { CategoryField } from './categories/category-field'
import { expenseSchema } from './expense-schema'
import { explainPayment, PAID_ON_ANOTHER_DAY } from './explain-payment'
import { EXPENSES_AND_BOOKS } from './outdated-queries'
import { ONE_OFF_PAYMENT_METHODS, toOptions } from './payment-methods'
import { useExpenseScope } from './use-expense-scope'

const STATUSES = [
  { value: 'pending', label: 'Pending' },
  { value: 'approved', label: 'Approved' },
  { value: 'paid', label: 'Paid' },
]

export function ExpenseForm({ expense, onClose }: { expense?: Expense; onClose: () => void }) {
  const closeAfterwards = useWhileShown(onClose)
  // One id serves the whole life of the form. Create, update and the flush of custom fields share
  // it, and a repeated attempt to add sends the same one.
  const [id] = useState(() => expense?.id ?? newId())
  // Held here and not inside CategoryField, because the dialog around both needs it for
  // ignoresEscape.
  const [newCategory, setNewCategory] = useState<string | null>(null)
  const { scope } = useExpenseScope()
  const timeZone = useStoreTimezone()
  const { notifyWarning } = useNotify()
  const customFields = useCustomFieldsForm('expenses', useStoreId())
  const customPanel = useRef<CustomFieldsPanelHandle>(null)
  /** Whoever tries again has paid it themselves, without an answer, or has read that somebody else has. */
  const hasTriedToPay = useRef(false)

  const save = useStoreMutation({
    mutationFn: async (storeId, values: ExpenseInput) => {
      if (!expense) return createExpense(storeId, { ...values, id })
      // Falls back on the expense as it was opened when the fresh read finds none.
      const readAgain = async () => (await getExpense(storeId, id)) ?? expense
      const changes = { ...(await mergedEdits(values, expense, readAgain)), id }
      // Two cases take the plain update: the merged edits do not set the status to paid, or a
      // payment was already tried from this form.
      if (changes.status !== 'paid' || hasTriedToPay.current) return updateExpense(storeId, changes)
      // Set before the request and not after it, so an attempt that fails still counts. If the
      // first submit as paid is rejected, the next one goes through updateExpense.
      hasTriedToPay.current = true
      return updateExpenseStatus(storeId, { ...changes, status: 'paid' })
    },
    invalidates: EXPENSES_AND_BOOKS,
    // Otherwise it would look lost, and be entered again.
    successToast: ({ date }) =>
      (scope.deleted || date < scope.from || date > scope.to) && {
        variant: 'success',
        title: 'Expense saved',
        description: `It is dated ${formatStoreDate(date)}, and the current filters hide it.`,
      },
    errorToast: explainPayment(`Failed to ${expense ? 'update' : 'add'} expense. Please try again.`),
  })

  // The || also replaces an empty stored method. The select below adds this value to the one-off
  // methods, so a method outside that list stays on offer, and the Set drops the duplicate when it
  // is in there.
  const method = expense?.payment_method || 'Bank Transfer'
  // Taken in the store's time zone, whose day can differ from the browser's around midnight.
  const today = getStoreDay(timeZone)
  const form = useZodForm({
    schema: expenseSchema(today, expense?.date),
    defaultValues: {
      date: expense?.date ?? today,
      category_id: expense?.category_id ?? '',
      description: expense?.description ?? '',
      amount: moneyText(expense?.amount, 2),
      payment_method: method,
      status: expense?.status ?? 'pending',
      receipt: expense?.receipt ?? '',
      notes: expense?.notes ?? '',
    },
    // The order of steps matters. mutateAsync rejects when the save fails, so the flush and the
    // closing after it are not reached, and the form stays open for another try.
    onSubmit: async (values) => {
      // Applies to a new expense alone. One reported problem is enough to stop before the panel or
      // the expense is saved.
      if (!expense && Object.keys(await customFields.validate()).length > 0) return
      // Compared with false itself, since the optional call gives undefined when no panel is
      // mounted, and that must not block the save.
      if ((await customPanel.current?.save()) === false) return
      await save.mutateAsync(values)
      const refusals = Object.values(await customFields.flush(id))
      // The expense is stored by now, so refused details give a warning instead of an error, and
      // the form still closes.
      if (refusals.length > 0) notifyWarning('Expense saved without some of its details', refusals.join(' '))
      closeAfterwards()
    },
  })

  // Read from the stored expense and not from the select, so choosing “Paid” does not lock the
  // field before it is saved.
  const isPaid = expense?.status === 'paid'
  // “Approved” is offered only for an expense that already has that status. The status hint tells
  // three cases apart: paid in the stored expense, not paid in the select, and paid just chosen.
  // In the last one a new expense gets no text, because expense is undefined there.
  return (
    <FormDialog
      form={form}
      title={expense ? 'Edit Expense' : 'Add New Expense'}
      submitLabel={expense ? 'Update Expense' : 'Add Expense'}
      ignoresEscape={newCategory !== null}
      onClose={onClose}
    >
      <DateField form={form} name="date" label="Date" />
      <CategoryField
        value={form.watch('category_id')}
        error={form.formState.errors.category_id?.message}
        stored={expense}
        newName={newCategory}
        setNewName={setNewCategory}
        onValueChange={(category) => {
          // The category is not bound to the form by a form prop as the other fields are, so its
          // value is set by hand, and shouldDirty lets it count as changed.
          form.setValue('category_id', category, { shouldDirty: true })
          // setValue does not validate here, so without this an earlier error on the category
          // would stay after a choice.
          form.clearErrors('category_id')
        }}
      />
      <TextField form={form} name="description" label="Description" placeholder="Enter expense description" />
      <div className="grid gap-4 sm:grid-cols-2">
        <MoneyField form={form} name="amount" label="Amount" placeholder="Enter amount" />
        <SelectField
          form={form}
          name="payment_method"
          label="Payment Method"
          options={toOptions([...new Set([...ONE_OFF_PAYMENT_METHODS, method])])}
        />
      </div>
      <SelectField
        form={form}
        name="status"
        label="Status"
        options={STATUSES.filter(({ value }) => value !== 'approved' || expense?.status === value)}
        disabled={isPaid}
        hint={
          isPaid
            ? 'Paid expenses cannot be reverted to pending.'
            : form.watch('status') !== 'paid'
              ? 'Have you paid it already? Choose “Paid”: only then it counts in your profit and books.'
              : expense && `It counts in your books today, whatever its date. ${PAID_ON_ANOTHER_DAY}`
        }
      />
      <TextField
        form={form}
        name="receipt"
        type="url"
        label="Receipt URL"
        placeholder="Enter receipt URL (optional)"
      />
      <TextareaField
        form={form}
        name="notes"
        label="Notes"
        rows={3}
        placeholder="Additional notes (optional)"
      />
      <CustomFieldsPanel ref={customPanel} {...customFields.panelProps(expense?.id)} />
    </FormDialog>
  )
}
