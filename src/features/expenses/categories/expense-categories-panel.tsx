/*
 * Shows the store's expense categories as cards, with this month's spending against the monthly
 * budget, and opens the ways to change them. budgetUse turns a category into a percentage, a tone
 * and an exceeded flag, which set the card's colours and decide whether the warning appears. The
 * form, the templates dialog and the delete confirmation hang on state held here. Mutations name
 * the queries that they outdate, so the cards change through fresh data and not by local edits.
 * Without the change_expenses permission the cards remain, but their controls are left out.
 */
import { useQuery } from '@tanstack/react-query'
import { LayoutTemplate, Pencil, Plus, Tags, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { usePermissions } from '@/foundation/auth/use-permissions'
import { useCurrency } from '@/foundation/money/use-currency'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import {
  deleteExpenseCategory,
  type ExpenseCategory,
  expenseCategoriesQuery,
  updateExpenseCategory,
} from '@/services/expenses/expense-category-service'
import { DeletedRecords } from '@/shared/deleted/deleted-records'
import { firstStep } from '@/shared/lists/first-step'
import { QueryState } from '@/shared/lists/query-state'
import { Button } from '@/ui/button'
import { EmptyState } from '@/ui/empty-state'
import { IconButton } from '@/ui/icon-button'
import { Notice } from '@/ui/notice'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { CardLine, ItemCard } from '../item-card'
import { BudgetBar } from './budget-bar'
import { budgetUse } from './budget-use'
import { CategoryTemplatesDialog } from './category-templates-dialog'
import { ExpenseCategoryForm } from './expense-category-form'

/**
 * The keys have to cover the tones that budgetUse returns, since the utilization line looks its
 * class up by tone.
 */
const INK = { success: 'text-success-ink', warning: 'text-warning-ink', danger: 'text-danger-ink' }

export function ExpenseCategoriesPanel() {
  const query = useQuery(expenseCategoriesQuery(useStoreId()))
  const { formatPrice } = useCurrency()
  const { confirmDelete, dialog } = useConfirmDialog()
  // Three states in one value: null is closed, an empty object adds a category, and an object with
  // a category edits that one.
  const [form, setForm] = useState<{ category?: ExpenseCategory } | null>(null)
  const [showsTemplates, setShowsTemplates] = useState(false)
  const mayChange = usePermissions().mayDo('change_expenses')
  // Kept here, so that it outlasts a dialog that was closed by a slip.
  const [chosenTemplates, setChosenTemplates] = useState<string[]>([])

  // Serves the Adjust button on a card, which sends just the id and the new budget, so the name
  // stays out of the update.
  const adjust = useStoreMutation({
    mutationFn: updateExpenseCategory,
    invalidates: [['expenses', 'categories']],
    successToast: 'Budget adjusted successfully',
    errorToast: 'Failed to update expense category. Please try again.',
  })
  // Names the shorter key 'expenses', which under TanStack Query's prefix matching covers the
  // categories and other queries whose keys start with it.
  const remove = useStoreMutation({
    mutationFn: deleteExpenseCategory,
    invalidates: [['expenses']],
    errorToast: 'Failed to delete expense category. Please try again.',
  })

  const card = (category: ExpenseCategory) => {
    const { id, name, budget, spent } = category
    // Tone and exceeded flag are used apart: the spent line knows just the danger and success
    // colours, while the utilization line can also take the warning one.
    const { percent, tone, isExceeded } = budgetUse(category)
    // The mutation waits for the user's answer, and a refusal ends here. The question needs the
    // dialog element that the panel renders at its end.
    const askToDelete = async () => {
      if (await confirmDelete(`the category: ${name}`)) remove.mutate(id)
    }
    // The busy flags compare the pending input with this card's id, so a running request does not
    // mark the buttons of other cards. Adjusting sets the budget to what is spent: with a budget
    // of 200 and 250 spent, the button sends 250.
    return (
      <ItemCard
        key={id}
        title={name}
        actions={
          mayChange && (
            <>
              <IconButton
                size="sm"
                label="Edit category"
                icon={<Pencil />}
                onClick={() => setForm({ category })}
              />
              <IconButton
                size="sm"
                label="Delete category"
                icon={<Trash2 />}
                busy={remove.pendingInput === id}
                onClick={askToDelete}
              />
            </>
          )
        }
      >
        <CardLine label="Monthly Budget:">{formatPrice(budget)}</CardLine>
        <CardLine label="Spent This Month:" className={isExceeded ? INK.danger : INK.success}>
          {formatPrice(spent)}
        </CardLine>
        {isExceeded && (
          <Notice
            tone="danger"
            action={
              mayChange && (
                <Button
                  size="sm"
                  title={`Adjust budget to ${formatPrice(spent)}`}
                  busy={adjust.pendingInput?.id === id}
                  onClick={() => adjust.mutate({ id, budget: spent })}
                >
                  {`Adjust to ${formatPrice(spent)}`}
                </Button>
              )
            }
          >
            Budget Exceeded
          </Notice>
        )}
        <BudgetBar category={category} />
        <CardLine label="Budget Utilization" className={INK[tone]}>
          {percent}%
        </CardLine>
      </ItemCard>
    )
  }

  // Shared by the header and the empty state. Without the permission it is false rather than an
  // element.
  const add = mayChange && (
    <Button icon={<Plus />} onClick={() => setForm({})}>
      Add Category
    </Button>
  )
  // The templates button waits for query.data, because the dialog checks names against it and
  // would mark none as existing if it got an empty list too early. The form and the templates
  // dialog are mounted only while open, so their own state starts afresh at each opening;
  // chosenTemplates survives because it is kept in the panel.
  return (
    <div className="flex flex-col gap-4">
      <div className="flex flex-wrap items-center gap-2">
        <h2 className="grow font-semibold text-base max-sm:w-full">Expense Categories</h2>
        {mayChange && (
          <>
            <Button icon={<LayoutTemplate />} disabled={!query.data} onClick={() => setShowsTemplates(true)}>
              Add from Templates
            </Button>
            {add}
          </>
        )}
      </div>
      <QueryState
        query={query}
        errorTitle="Failed to load expense categories"
        empty={
          <EmptyState
            icon={<Tags />}
            title="No categories yet"
            description="Categories group your expenses, and each can have a monthly budget."
            action={firstStep(add, 'Add your first category')}
          />
        }
      >
        {(categories) => <ul className="grid gap-3 sm:grid-cols-2 xl:grid-cols-3">{categories.map(card)}</ul>}
      </QueryState>
      {mayChange && (
        <DeletedRecords
          table="expense_categories"
          label="categories"
          invalidates={[['expenses', 'categories']]}
        />
      )}
      {form && <ExpenseCategoryForm category={form.category} onClose={() => setForm(null)} />}
      {showsTemplates && (
        <CategoryTemplatesDialog
          categories={query.data ?? []}
          chosen={chosenTemplates}
          onChosenChange={setChosenTemplates}
          onClose={() => setShowsTemplates(false)}
        />
      )}
      {dialog}
    </div>
  )
}
