/*
 * Dialog that creates a recurring expense template, or edits one when a template is passed in.
 * templateValues fills the fields, templateSchema checks and reshapes them on submit, and the
 * outcome goes to the save mutation, which creates a record or updates the stored one. The watched
 * values steer the layout, so the end date and approval fields are shown only while their switches
 * are on. The id is settled once per mounted dialog and is used by both branches of the save.
 */
import { useQuery } from '@tanstack/react-query'
import { type ReactNode, useState } from 'react'
import { newId } from '@/foundation/runtime/new-id'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { expenseCategoriesQuery } from '@/services/expenses/expense-category-service'
import { RECURRING_FREQUENCY_OPTIONS } from '@/services/expenses/recurrence'
import {
  createRecurringExpenseTemplate,
  getRecurringExpenseTemplate,
  type RecurringExpenseTemplate,
  type RecurringTemplateInput,
  updateRecurringExpenseTemplate,
} from '@/services/expenses/recurring-expense-service'
import { getStoreDay } from '@/services/reports/report-periods'
import {
  CheckboxField,
  DateField,
  MoneyField,
  SelectField,
  SwitchField,
  TextareaField,
  TextField,
} from '@/shared/forms/fields'
import { FormDialog } from '@/shared/forms/form-dialog'
import { mergedEdits } from '@/shared/forms/merged-edits'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { hintFor } from '../categories/category-field'
import { EXPENSE_PAYMENT_METHOD_OPTIONS } from '../payment-methods'
import { templateSchema, templateValues } from './template-values'

/**
 * Joined once at module load, because the options don't depend on props or state. The description
 * also appears as the field's hint, which is looked up by value further down.
 */
const FREQUENCIES = RECURRING_FREQUENCY_OPTIONS.map(({ value, label, description }) => ({
  value,
  label: `${label} - ${description}`,
}))

/**
 * Lets a field fill both columns of a Section's grid. Below the sm breakpoint the grid has one
 * column, so the class has no effect there.
 */
const WIDE = 'sm:col-span-2'

/**
 * The children are placed straight into the grid, so each field is a cell of its own and needs
 * WIDE to take a full row, as the heading does.
 */
function Section({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section className="grid gap-4 border-line-soft border-b pb-4 sm:grid-cols-2">
      <h3 className={`font-semibold text-sm ${WIDE}`}>{title}</h3>
      {children}
    </section>
  )
}

interface Props {
  /**
   * Its absence means create. That one test picks the service call, the title, the button text and
   * the toast.
   */
  template?: RecurringExpenseTemplate
  /**
   * Given to both the dialog and the save mutation, so cancelling and saving end in the same
   * callback.
   */
  onClose: () => void
}

export function RecurringExpenseForm({ template, onClose }: Props) {
  // Loaded separately from the template, so the dialog opens without waiting for it. A failed
  // first load shows up as the category field's hint and leaves the other fields usable.
  const categories = useQuery(expenseCategoriesQuery(useStoreId()))
  // The initializer runs on the first render only. A new template therefore keeps one id for as
  // long as the dialog is mounted, and a second submit after a failed one sends the same id
  // instead of a fresh one.
  const [id] = useState(() => template?.id ?? newId())
  const timeZone = useStoreTimezone()
  const save = useStoreMutation({
    // The values arrive after the schema's transform: the two switches are gone, and the fields
    // behind a switch that is off are already null, false or 0.
    mutationFn: async (storeId, values: RecurringTemplateInput) => {
      if (!template) return createRecurringExpenseTemplate(storeId, { ...values, id })
      // Passed on as a function, so the stored template is read when mergedEdits calls it, not
      // when the dialog opens.
      const readAgain = () => getRecurringExpenseTemplate(storeId, id)
      // mergedEdits receives the submitted values, the template the form was opened with and the
      // means to read the stored one. The id comes after the spread, so it wins over an id in the
      // merged fields.
      return updateRecurringExpenseTemplate(storeId, {
        ...(await mergedEdits(values, template, readAgain)),
        id,
      })
    },
    invalidates: [['expenses', 'recurring']],
    successToast: `Recurring expense template ${template ? 'updated' : 'created'} successfully`,
    errorToast: 'Failed to save recurring expense template',
    onClose,
  })
  // The day is taken in the store's time zone, not the browser's, since near midnight the two can
  // differ. It serves as start date for a new template; an existing one keeps its own.
  const form = useZodForm({
    schema: templateSchema,
    defaultValues: templateValues(getStoreDay(timeZone), template),
    onSubmit: save.mutateAsync,
  })
  // Read during render so that the hints, the earliest end date and the optional fields follow
  // what the user has entered so far.
  const { category_id, frequency, start_date, hasEndDate, hasApproval } = form.watch()

  // Until the categories have loaded, or when loading failed, this is an empty list. The inner id
  // is the category's and hides the template id above.
  const options = (categories.data ?? []).map(({ id, name }) => ({ value: id, label: name }))
  // Its category may have been deleted since.
  if (template?.category_id && !options.some(({ value }) => value === template.category_id)) {
    // This also applies while the categories are still loading, so the select can show the saved
    // category from the start. Without the entry the field would hold a value that matches no
    // option. The push changes the array built by map above, not the cached query data.
    options.push({ value: template.category_id, label: template.expense_categories?.name ?? '' })
  }

  // The two switches treat their hidden fields differently. A hidden end date may keep its text,
  // because the schema skips the date comparison and saves null. The threshold is reset when its
  // switch goes off, because its amount is checked before the transform looks at the switch, and a
  // mistyped one would block saving with its error out of sight.
  return (
    <FormDialog
      form={form}
      size="lg"
      title={`${template ? 'Edit' : 'Create'} Recurring Expense Template`}
      submitLabel={template ? 'Update Template' : 'Create Template'}
      pendingLabel="Saving..."
      onClose={onClose}
    >
      <Section title="Basic Information">
        <TextField
          form={form}
          name="name"
          label="Template Name"
          required
          placeholder="e.g., Monthly Office Rent"
        />
        <MoneyField form={form} name="amount" label="Amount" required placeholder="0.00" />
        <TextField
          form={form}
          name="description"
          label="Description"
          className={WIDE}
          placeholder="Brief description of the expense"
        />
        <SelectField
          form={form}
          name="category_id"
          label="Category"
          options={[{ value: '', label: 'Select category' }, ...options]}
          hint={
            categories.isLoadingError ? (
              <span className="text-danger-ink">Failed to load expense categories</span>
            ) : (
              hintFor(options.find(({ value }) => value === category_id)?.label)
            )
          }
        />
        <SelectField
          form={form}
          name="payment_method"
          label="Payment Method"
          options={EXPENSE_PAYMENT_METHOD_OPTIONS}
        />
      </Section>

      <Section title="Schedule Configuration">
        <SelectField
          form={form}
          name="frequency"
          label="Frequency"
          required
          options={FREQUENCIES}
          hint={RECURRING_FREQUENCY_OPTIONS.find(({ value }) => value === frequency)?.description}
        />
        <DateField
          form={form}
          name="start_date"
          label="Start Date"
          required
          hint="The first expense is due one period later"
        />
        <SwitchField
          form={form}
          name="hasEndDate"
          label="Set End Date (Optional)"
          aria-label="Enable end date"
          className={WIDE}
        />
        {hasEndDate && (
          <DateField
            form={form}
            name="end_date"
            label="End Date"
            hideLabel
            min={start_date}
            hint="Leave empty for indefinite recurring expense"
          />
        )}
      </Section>

      <Section title="Approval Settings">
        <SwitchField
          form={form}
          name="hasApproval"
          label="Configure Approval Settings"
          aria-label="Enable approval settings"
          className={WIDE}
          hint={
            !hasApproval &&
            'Expenses that are due are approved and created when you press "Process Due Expenses".'
          }
          onValueChange={(isOn) => !isOn && form.resetField('auto_approve_threshold')}
        />
        {hasApproval && (
          <>
            <CheckboxField
              form={form}
              name="approval_required"
              label="Require manual approval"
              className={WIDE}
            />
            <MoneyField
              form={form}
              name="auto_approve_threshold"
              label="Auto-Approve Threshold"
              placeholder="0.00"
              hint="Expenses at or below this amount will be automatically approved and created"
            />
          </>
        )}
      </Section>

      <TextareaField
        form={form}
        name="notes"
        label="Notes"
        rows={3}
        placeholder="Additional notes about this recurring expense"
      />
    </FormDialog>
  )
}
