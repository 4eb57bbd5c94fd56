/*
 * Adds an expense category or edits one, depending on whether a category is passed in. The typed
 * text goes through the schema, which yields a name and a numeric budget, and then to the
 * mutation, which picks create or update by the same test. The mutation is also handed onClose, so
 * the submit handler does no closing of its own.
 */
import { useState } from 'react'
import * as z from 'zod'
import { newId } from '@/foundation/runtime/new-id'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import {
  createExpenseCategory,
  type ExpenseCategory,
  type ExpenseCategoryInput,
  updateExpenseCategory,
} from '@/services/expenses/expense-category-service'
import { editedFields } from '@/shared/forms/edited-fields'
import { MoneyField, TextField } from '@/shared/forms/fields'
import { FormDialog } from '@/shared/forms/form-dialog'
import { optionalMoneyAmount, requiredText } from '@/shared/forms/schemas'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { moneyText } from '@/ui/money-text'
import { AMOUNT_LIMIT, INVALID_AMOUNT } from '../amount-limit'

/**
 * The budget may be 0 but has to stay below AMOUNT_LIMIT. The transform runs after these checks
 * and turns a missing budget into 0, so the mutation gets a number either way.
 */
const schema = z.object({
  name: requiredText('Category name is required'),
  budget: optionalMoneyAmount(
    INVALID_AMOUNT,
    z.number().min(0, INVALID_AMOUNT).lt(AMOUNT_LIMIT, INVALID_AMOUNT),
  ).transform((budget) => budget ?? 0),
})

export function ExpenseCategoryForm({
  category,
  onClose,
}: {
  category?: ExpenseCategory
  onClose: () => void
}) {
  // Kept in state, so a second attempt to add from the same open form sends the same id as the
  // first.
  const [id] = useState(newId)
  const save = useStoreMutation({
    // An edit sends what editedFields makes of the values and the stored category, plus the id,
    // which comes last so that nothing in the spread replaces it.
    mutationFn: (storeId, values: ExpenseCategoryInput) =>
      category
        ? updateExpenseCategory(storeId, { ...editedFields(values, category), id: category.id })
        : createExpenseCategory(storeId, { ...values, id }),
    invalidates: [['expenses']],
    errorToast: `Failed to ${category ? 'update' : 'add'} expense category. Please try again.`,
    onClose,
  })
  // A budget of 0 goes in as null, as for a new category, and not as an amount.
  const form = useZodForm({
    schema,
    defaultValues: { name: category?.name ?? '', budget: moneyText(category?.budget || null, 2) },
    onSubmit: save.mutateAsync,
  })
  // The typed name is trimmed before it is compared, so a trailing space alone does not bring up
  // the hint about renaming.
  return (
    <FormDialog
      form={form}
      size="sm"
      title={category ? 'Edit Category' : 'Add New Category'}
      submitLabel={category ? 'Save Changes' : 'Add Category'}
      onClose={onClose}
    >
      <TextField
        form={form}
        name="name"
        label="Category Name"
        required
        placeholder="e.g., Marketing & Advertising"
        hint={
          category && form.watch('name').trim() !== category.name
            ? 'What is paid already stays in its account. To move it to the one of the new name, choose another category in each paid expense, save, and then choose this one again.'
            : undefined
        }
      />
      <MoneyField
        form={form}
        name="budget"
        label="Monthly Budget"
        placeholder="0.00"
        hint="Optional — leave at 0 if you don't budget this category."
      />
    </FormDialog>
  )
}
