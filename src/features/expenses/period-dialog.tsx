/*
 * Asks for a first and a last day and stores them as the period of the shared expense scope. The
 * fields start from the current scope, and submitting sets the period before the dialog closes.
 */
import * as z from 'zod'
import { DateField } from '@/shared/forms/fields'
import { FormDialog } from '@/shared/forms/form-dialog'
import { requiredText } from '@/shared/forms/schemas'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { useExpenseScope } from './use-expense-scope'

/**
 * The days are compared as text, which is right for year-month-day strings: "2027-01-31" sorts
 * before "2027-02-01". A single day, with both ends equal, is allowed.
 */
const schema = z
  .object({ from: requiredText('Date is required'), to: requiredText('Date is required') })
  .refine(({ from, to }) => from <= to, { path: ['to'], message: 'Must be on or after the first day' })

/** Reaches the expenses that no rolling range does: those of earlier years, and those dated ahead. */
export function PeriodDialog({ onClose }: { onClose: () => void }) {
  const { scope, setPeriod } = useExpenseScope()
  const form = useZodForm({
    schema,
    defaultValues: { from: scope.from, to: scope.to },
    onSubmit: (period) => {
      setPeriod(period)
      onClose()
    },
  })
  return (
    <FormDialog form={form} title="More Filters" size="sm" submitLabel="Apply" onClose={onClose}>
      <DateField form={form} name="from" label="From" />
      <DateField form={form} name="to" label="To" />
    </FormDialog>
  )
}
