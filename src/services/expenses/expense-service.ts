/*
 * Reads, pages, sums and writes a store's expenses. Reads of live rows share one query and pass
 * through `withCategoryName`, which lifts the name out of the joined category; pages and totals
 * come from database functions that take the same scope. Updates go through `changeExpense`, which
 * writes if the row still meets the caller's conditions and otherwise returns null, leaving its
 * callers to explain why. Deleting and restoring are left to the soft-deletion helpers.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient, DEFAULT_QUERY_CAP, setStoreContext } from '@/foundation/backend/backend-client'
import type { PageRequest } from '@/foundation/backend/page-request'
import type { Row } from '@/foundation/backend/records'
import { isUniqueViolation, unwrap } from '@/foundation/backend/unwrap'
import { restoreRow, softDeleteRow } from '@/services/soft-deletion'

// Each write posts its own journal entry and updates its category's total: see backend/schema/expenses.sql.

export type Expense = Row<'expenses'> & { category_name: string | null }
export type ListedExpense = Expense & { approver_name: string | null }

export type ExpenseInput = Pick<Expense, 'date' | 'amount'> &
  Partial<Pick<Expense, 'category_id' | 'description' | 'payment_method' | 'receipt' | 'notes' | 'status'>>

/** The expenses between two days, both included; with `deleted`, all that can be restored, whatever their date. */
export interface ExpenseScope {
  from: string
  to: string
  deleted: boolean
}

const WITH_CATEGORY = '*, expense_categories(id, name, budget, spent)'

const withCategoryName = <Read extends { expense_categories: { name: string } | null }>(row: Read) => ({
  ...row,
  category_name: row.expense_categories?.name ?? null,
})

const liveExpenses = (storeId: string) =>
  backendClient
    .from('expenses')
    .select(WITH_CATEGORY)
    .eq('store_id', storeId)
    .is('deleted_at', null)
    .order('date', { ascending: false })
    .limit(DEFAULT_QUERY_CAP)

/** Capped, like `getExpensesByDateRange`: take totals from `sumExpenses`. */
export async function getExpenses(storeId: string): Promise<Expense[]> {
  await setStoreContext(storeId)
  return unwrap(await liveExpenses(storeId), 'Error fetching expenses:').map(withCategoryName)
}

/** Null once it is deleted. */
export async function getExpense(storeId: string, id: string): Promise<Expense | null> {
  await setStoreContext(storeId)
  // The list query is reused, so an expense that is missing, deleted or another store's gives an
  // empty list and then null, not an error.
  const [expense] = unwrap(await liveExpenses(storeId).eq('id', id), `Error fetching expense with ID ${id}:`)
  return expense ? withCategoryName(expense) : null
}

export async function getExpensesByDateRange(
  storeId: string,
  { from, to }: Omit<ExpenseScope, 'deleted'>,
): Promise<Expense[]> {
  await setStoreContext(storeId)
  const response = await liveExpenses(storeId).gte('date', from).lte('date', to)
  return unwrap(response, `Error fetching expenses between ${from} and ${to}:`).map(withCategoryName)
}

/**
 * Shared by both database calls, so that a page and its sums are asked for with the same days and
 * the same choice of deleted rows.
 */
const scopeArguments = (storeId: string, { from, to, deleted }: ExpenseScope) => ({
  p_store_id: storeId,
  p_from: from,
  p_to: to,
  p_deleted: deleted,
})

type ExpensePageRequest = PageRequest<ExpenseScope & { search: string }>

/**
 * Two pairs share the names `from` and `to`: in `filters` they are days, beside it they are row
 * positions with both ends included. Positions 20 to 39 give an offset of 20 and a limit of 39 -
 * 20 + 1 = 20.
 */
export async function searchExpenses(storeId: string, { filters, from, to }: ExpensePageRequest) {
  await setStoreContext(storeId)
  return unwrap(
    await backendClient.rpc('search_expenses', {
      ...scopeArguments(storeId, filters),
      p_search: filters.search,
      p_offset: from,
      p_limit: to - from + 1,
    }),
    'Error fetching expenses:',
  )
}

export const expensePageQuery = (storeId: string, request: ExpensePageRequest) =>
  queryOptions({
    queryKey: [storeId, 'expenses', 'page', request],
    queryFn: () => searchExpenses(storeId, request),
    staleTime: 0,
  })

export async function sumExpenses(storeId: string, scope: ExpenseScope) {
  await setStoreContext(storeId)
  return unwrap(
    await backendClient.rpc('sum_expenses', scopeArguments(storeId, scope)),
    'Error summing expenses:',
  )
}

export const expenseSumsQuery = (storeId: string, scope: ExpenseScope) =>
  queryOptions({
    queryKey: [storeId, 'expenses', 'sums', scope],
    queryFn: () => sumExpenses(storeId, scope),
    staleTime: 0,
  })

/** `id` is the idempotency key: sent again after a lost response, it updates the expense that the first call made. */
export async function createExpense(
  storeId: string,
  expense: ExpenseInput & { id: string },
): Promise<Expense> {
  await setStoreContext(storeId)
  const response = await backendClient
    .from('expenses')
    .insert({ ...expense, store_id: storeId })
    .select(WITH_CATEGORY)
    .single()
  // A unique violation is taken to mean that the first call got through. The update writes the
  // same fields again; if the expense has been deleted since, it matches nothing and throws.
  if (response.error && isUniqueViolation(response.error)) return updateExpense(storeId, expense)
  return withCategoryName(unwrap(response, 'Error creating expense:'))
}

type ExpenseChanges = Partial<ExpenseInput> & { id: string }

/** Null if it has been removed, or has none of the `statuses` or not what was `agreed`. */
async function changeExpense(
  storeId: string,
  { id, ...changes }: ExpenseChanges,
  statuses = ['pending', 'approved', 'paid'],
  agreed: Partial<ExpenseInput> = {},
) {
  await setStoreContext(storeId)
  // The conditions are part of the update itself, so there is no gap between a check and the write
  // in which a colleague could change the row. `agreed` is spread first so that it can't replace
  // `id` or the store.
  return unwrap(
    await backendClient
      .from('expenses')
      .update(changes)
      .match({ ...agreed, id, store_id: storeId })
      .in('status', statuses)
      .is('deleted_at', null)
      .select(WITH_CATEGORY)
      .maybeSingle(),
    `Error updating expense with ID ${id}:`,
  )
}

/**
 * Uses the default statuses, so a paid expense can still be corrected here, unlike in
 * `updateExpenseStatus`.
 */
export async function updateExpense(storeId: string, changes: ExpenseChanges): Promise<Expense> {
  const expense = await changeExpense(storeId, changes)
  if (!expense) throw new Error('This expense could not be changed — it may have been removed.')
  return withCategoryName(expense)
}

/**
 * A class of its own lets callers tell a double payment from other failures with `instanceof`.
 */
export class AlreadyPaidError extends Error {}

/**
 * Moves an unpaid expense to another status, with other changes or none. Whoever pays the bill a second time hears of the
 * first, and whoever agreed to an amount that a colleague has corrected hears of that.
 */
export async function updateExpenseStatus(
  storeId: string,
  { agreedAmount, ...changes }: ExpenseChanges & { status: string; agreedAmount?: number },
): Promise<Expense> {
  // Compared with undefined because 0 is also an amount to hold the row to.
  const agreed = agreedAmount === undefined ? {} : { amount: agreedAmount }
  const expense = await changeExpense(storeId, changes, ['pending', 'approved'], agreed)
  if (expense) return withCategoryName(expense)
  // Null doesn't say which condition failed, so the row is read again. When two colleagues pay the
  // same bill, the first update sets `paid`; the second finds no `pending` or `approved` row,
  // reads `paid` and ends in `AlreadyPaidError`. If 100 was agreed and the amount is now 120, the
  // status is still unpaid and the message is about the amount. A row both corrected and paid
  // counts as paid.
  const current = await getExpense(storeId, changes.id)
  if (!current) throw new Error('This expense could not be changed — it may have been removed.')
  if (current.status !== 'paid')
    throw new Error('A colleague has changed the amount meanwhile. Look at it again before you pay.')
  throw new AlreadyPaidError(
    'If that was not you, a colleague may have paid the bill as well. Check before money goes out twice.',
  )
}

export async function deleteExpense(storeId: string, id: string): Promise<void> {
  const { ok } = await softDeleteRow('expenses', id, storeId)
  if (!ok) throw new Error('This expense could not be deleted — it may already have been removed.')
}

export async function restoreExpense(storeId: string, id: string): Promise<void> {
  const { ok } = await restoreRow('expenses', id, storeId)
  if (ok) return
  throw new Error(
    'This expense could not be restored — it may already be back, or the 90-day window has passed.',
  )
}
