/*
 * Renders the given expenses as a responsive list and runs what a user can do to a row: mark it as
 * paid, edit it, delete it or restore it. The rows come in through props and are not changed here;
 * `pay`, `remove` and `restore` write through the store and invalidate the expense and book
 * queries. Payment and deletion first wait for an answer from the one confirmation dialog that is
 * rendered at the end. Whether a row is deleted, its status and the `change_expenses` permission
 * decide which controls it gets.
 */
import { ExternalLink, Pencil, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { usePermissions } from '@/foundation/auth/use-permissions'
import { formatStoreDate } from '@/foundation/locale/dates'
import { useCurrency } from '@/foundation/money/use-currency'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import {
  deleteExpense,
  type ListedExpense,
  restoreExpense,
  updateExpenseStatus,
} from '@/services/expenses/expense-service'
import { RestoreButton } from '@/shared/deleted/recently-deleted'
import { Badge, StatusBadge } from '@/ui/badge'
import { buttonStyles } from '@/ui/button'
import { cn } from '@/ui/cn'
import { IconButton } from '@/ui/icon-button'
import { ON_TABLETS } from '@/ui/on-tablets'
import { type DataListColumn, ResponsiveDataList } from '@/ui/responsive-data-list'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { ExpenseForm } from './expense-form'
import { explainPayment, PAID_ON_ANOTHER_DAY } from './explain-payment'
import { EXPENSES_AND_BOOKS } from './outdated-queries'

const categoryOf = (expense: ListedExpense) => expense.category_name ?? 'Uncategorized'

export function ExpenseList({ expenses }: { expenses: ListedExpense[] }) {
  const { formatPrice } = useCurrency()
  const { confirm, confirmDelete, dialog } = useConfirmDialog()
  // The row as it was when its edit button was pressed, or null while the form is closed. It is a
  // snapshot: new `expenses` props do not replace it while the form is open.
  const [editedExpense, setEditedExpense] = useState<ListedExpense | null>(null)
  const mayChange = usePermissions().mayDo('change_expenses')

  // `errorToast` is a function of the error here, not a plain string as in the two mutations
  // below, so that a second payment is told apart from other failures.
  const pay = useStoreMutation({
    mutationFn: updateExpenseStatus,
    invalidates: EXPENSES_AND_BOOKS,
    errorToast: explainPayment('Failed to update expense status. Please try again.'),
  })
  // The input is the bare id, so a row is busy while `pendingInput` equals its id. `restore` works
  // the same way, but `pay` takes an object and has to be compared by its `id`.
  const remove = useStoreMutation({
    mutationFn: deleteExpense,
    invalidates: EXPENSES_AND_BOOKS,
    errorToast: 'Failed to delete expense. Please try again.',
  })
  const restore = useStoreMutation({
    mutationFn: restoreExpense,
    invalidates: EXPENSES_AND_BOOKS,
    successToast: 'Expense restored.',
    errorToast: 'Failed to restore expense. Please try again.',
  })

  // Writes nothing until the dialog has been answered; declining it ends here.
  const askToPay = async ({ id, amount, description }: ListedExpense) => {
    const isPaid = await confirm({
      title: `Mark ${formatPrice(amount)} as paid?`,
      message: `${description || 'The expense'} counts in your books as paid today, and cannot go back to pending. ${PAID_ON_ANOTHER_DAY}`,
      confirmLabel: 'Mark as paid',
    })
    // `amount` was taken from the row when the chip was pressed, so it is the sum that the dialog
    // showed, even if the list has been refreshed since.
    if (isPaid) pay.mutate({ id, status: 'paid', agreedAmount: amount })
  }

  // Gives the status as a plain chip, or as a button around that chip where payment is possible.
  const statusChip = (expense: ListedExpense) => {
    const { id, status, deleted_at } = expense
    const chip = <StatusBadge tone={status === 'paid' ? 'success' : 'warning'}>{status}</StatusBadge>
    // Payment cannot be undone from here, a deleted row can only be restored, and a reader without
    // the permission just sees the status. What remains, "pending" or "approved", becomes the
    // button.
    if (status === 'paid' || deleted_at || !mayChange) return chip
    return (
      <button
        type="button"
        title="Mark as paid"
        aria-label={`${status}: mark as paid`}
        className="focus-ring tap rounded-full hover:opacity-75 disabled:opacity-50"
        disabled={pay.pendingInput?.id === id}
        onClick={() => askToPay(expense)}
      >
        {chip}
      </button>
    )
  }

  // Without an approver this yields the empty value itself, which React renders as nothing. If the
  // approver's name is missing, the stored `approved_by` is shown instead.
  const approval = ({ approved_by, approver_name }: ListedExpense) =>
    approved_by && <p className="text-ink-faint text-xs">Approved by: {approver_name ?? approved_by}</p>

  /** By which the books name it. */
  const number = ({ id }: ListedExpense) => <p className="text-ink-faint text-xs">{`#${id.slice(0, 8)}`}</p>

  // Date, description, amount and status are hidden on mobile because `primary` and `trailing`
  // below show them there. A change to one of these cells usually needs the same change in those
  // two.
  const columns: DataListColumn<ListedExpense>[] = [
    {
      key: 'date',
      header: 'Date',
      mobile: 'hidden',
      className: 'whitespace-nowrap text-ink-soft',
      cell: ({ date }) => formatStoreDate(date),
    },
    {
      key: 'category',
      header: 'Category',
      tablet: 'hidden',
      mobileLabel: 'Category:',
      cell: (expense) => <Badge>{categoryOf(expense)}</Badge>,
    },
    {
      key: 'description',
      header: 'Description',
      mobile: 'hidden',
      className: 'wrap-anywhere min-w-36 whitespace-normal text-ink',
      // The category column is hidden on tablets, so its name is repeated here in a line that
      // carries the `ON_TABLETS` classes.
      cell: (expense) => (
        <>
          {expense.description}
          <p className={cn(ON_TABLETS, 'text-ink-soft text-xs')}>{categoryOf(expense)}</p>
          {number(expense)}
          {approval(expense)}
        </>
      ),
    },
    {
      key: 'amount',
      header: 'Amount',
      mobile: 'hidden',
      numeric: true,
      className: 'whitespace-nowrap font-medium text-ink',
      cell: ({ amount }) => formatPrice(amount),
    },
    {
      key: 'payment',
      header: 'Payment',
      mobileLabel: 'Payment:',
      className: 'whitespace-nowrap text-ink-soft',
      cell: ({ payment_method }) => payment_method,
    },
    { key: 'status', header: 'Status', mobile: 'hidden', cell: statusChip },
  ]

  const actions = (expense: ListedExpense) => {
    const { id, description, receipt, deleted_at } = expense
    // A deleted row offers restoring and nothing else; the early return keeps the receipt, edit
    // and delete controls away from it.
    if (deleted_at) {
      return (
        <RestoreButton
          deletedAt={deleted_at}
          busy={restore.pendingInput === id}
          onRestore={() => restore.mutate(id)}
        />
      )
    }
    const askToDelete = async () => {
      if (await confirmDelete(`this expense: ${description ?? ''}`)) remove.mutate(id)
    }
    // A receipt is free text, so it becomes a link only if it starts with an http or https scheme,
    // in upper or lower case. A plain receipt number or another scheme gives no link.
    return (
      <>
        {receipt && /^https?:\/\//i.test(receipt) && (
          <a
            href={receipt}
            target="_blank"
            rel="noopener noreferrer"
            title="Open receipt"
            aria-label="Open receipt"
            className={buttonStyles({ variant: 'ghost', size: 'sm' })}
          >
            <ExternalLink aria-hidden="true" />
          </a>
        )}
        {mayChange && (
          <>
            <IconButton
              size="sm"
              label="Edit expense"
              icon={<Pencil />}
              onClick={() => setEditedExpense(expense)}
            />
            <IconButton
              size="sm"
              label="Delete expense"
              icon={<Trash2 />}
              busy={remove.pendingInput === id}
              onClick={askToDelete}
            />
          </>
        )}
      </>
    )
  }

  // The form is mounted only while an expense is being edited, so each opening starts with new
  // form state. `dialog` has to stay in the output, since `confirm` and `confirmDelete` ask their
  // questions through it.
  return (
    <>
      <ResponsiveDataList
        label="Expenses"
        items={expenses}
        columns={columns}
        rowKey={({ id }) => id}
        // All of it in the title, since the line under it is cut short.
        primary={(expense) => (
          <>
            {expense.description}
            <div className="font-normal text-ink-soft">
              {formatStoreDate(expense.date)}
              {number(expense)}
              {approval(expense)}
              {expense.notes && <p className="text-ink-faint text-xs">Notes: {expense.notes}</p>}
            </div>
          </>
        )}
        trailing={(expense) => (
          <>
            <p className="font-medium">{formatPrice(expense.amount)}</p>
            {statusChip(expense)}
          </>
        )}
        actionsHeader="Actions"
        actions={actions}
      />
      {editedExpense && <ExpenseForm expense={editedExpense} onClose={() => setEditedExpense(null)} />}
      {dialog}
    </>
  )
}
