/*
 * Reads and edits a store's expense categories, and adds the spending of the current month to the
 * list. The queries built here set the store context first and also name the store themselves.
 * Deleting goes through `softDeleteRow`, and the list leaves out rows with a `deleted_at`, so a
 * deleted category disappears from it.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient, DEFAULT_QUERY_CAP, setStoreContext } from '@/foundation/backend/backend-client'
import type { Row } from '@/foundation/backend/records'
import { unwrap } from '@/foundation/backend/unwrap'
import { openStoreDay } from '@/services/reports/open-store-day'
import { softDeleteRow } from '@/services/soft-deletion'

export type ExpenseCategory = Row<'expense_categories'>
export type ExpenseCategoryInput = Pick<ExpenseCategory, 'name' | 'budget'>

export async function getExpenseCategories(storeId: string): Promise<ExpenseCategory[]> {
  await setStoreContext(storeId)
  return unwrap(
    await backendClient
      .from('expense_categories')
      .select('*')
      .eq('store_id', storeId)
      .is('deleted_at', null)
      .order('name')
      .limit(DEFAULT_QUERY_CAP),
    'Error fetching expense categories:',
  )
}

/** `spent` is this month's paid and approved spending here, not the stored running total. */
export async function getExpenseCategoriesWithSpending(storeId: string): Promise<ExpenseCategory[]> {
  await setStoreContext(storeId)
  const [categories, spending] = await Promise.all([
    getExpenseCategories(storeId),
    backendClient.rpc('sum_category_spending', { p_store_id: storeId, p_day: openStoreDay() }),
  ])
  const sums = unwrap(spending, 'Error fetching expense spending data:')
  const amountByCategory = new Map(sums.map((row) => [row.category_id, row.spent]))
  // The database function returns sums by category; a category without one gets 0 rather than
  // keeping its stored figure.
  return categories.map((category) => ({ ...category, spent: amountByCategory.get(category.id) ?? 0 }))
}

/**
 * The key begins like those of the expense pages and sums, so invalidating `[storeId, 'expenses']`
 * after an expense changes refreshes the spending here too.
 */
export const expenseCategoriesQuery = (storeId: string) =>
  queryOptions({
    queryKey: [storeId, 'expenses', 'categories'],
    queryFn: () => getExpenseCategoriesWithSpending(storeId),
    staleTime: 0,
  })

export async function createExpenseCategory(
  storeId: string,
  category: ExpenseCategoryInput & { id: string },
): Promise<ExpenseCategory> {
  await setStoreContext(storeId)
  // An upsert with the caller's `id` lets a request be repeated after a lost response without
  // making a second category. `store_id` comes last so that nothing in `category` can replace it.
  return unwrap(
    await backendClient
      .from('expense_categories')
      .upsert({ ...category, store_id: storeId })
      .select('*')
      .single(),
    'Error creating expense category:',
  )
}

export async function updateExpenseCategory(
  storeId: string,
  { id, ...changes }: Partial<ExpenseCategoryInput> & { id: string },
): Promise<ExpenseCategory> {
  await setStoreContext(storeId)
  const category = unwrap(
    await backendClient
      .from('expense_categories')
      .update(changes)
      .match({ id, store_id: storeId })
      .select('*')
      .maybeSingle(),
    `Error updating expense category with ID ${id}:`,
  )
  // No row matches when the id is unknown or belongs to another store; `maybeSingle` then gives
  // null instead of an error, and both cases are reported alike.
  if (!category) throw new Error('Category not found or access denied')
  return category
}

/** Its expenses keep the category and still show its name. */
export async function deleteExpenseCategory(storeId: string, id: string): Promise<void> {
  const { ok } = await softDeleteRow('expense_categories', id, storeId)
  if (!ok) throw new Error('This category could not be deleted — it may already have been removed.')
}
