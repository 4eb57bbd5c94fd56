/*
 * Reads and deletes templates of recurring expenses and creates the instances that fall due. Each
 * function awaits setStoreContext first and then names the store in the query as well, so an id
 * from another store matches nothing.
 */
import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import type { Row } from '@/foundation/backend/records'
import { unwrap } from '@/foundation/backend/unwrap'

export type RecurringExpenseTemplate = Row<'recurring_expense_templates'> & {
  /**
   * Comes from the join in getRecurringExpenseTemplate, and is null for a template without a
   * category.
   */
  expense_categories: { name: string } | null
}
export type RecurringExpenseInstance = Row<'recurring_expense_instances'>

export async function getRecurringExpenseTemplate(
  templateId: string,
  storeId: string,
): Promise<RecurringExpenseTemplate> {
  await setStoreContext(storeId)
  return unwrap(
    await backendClient
      .from('recurring_expense_templates')
      .select('*, expense_categories(name)')
      .eq('id', templateId)
      .eq('store_id', storeId)
      .single(),
    'Error fetching recurring expense template:',
  )
}

/** For good; what was made from the template stays. */
export async function deleteRecurringExpenseTemplate(templateId: string, storeId: string): Promise<void> {
  await setStoreContext(storeId)
  // The result is dropped, so a caller can't tell a deleted template from an id that matched none.
  unwrap(
    await backendClient
      .from('recurring_expense_templates')
      .delete()
      .eq('id', templateId)
      .eq('store_id', storeId),
    'Error deleting recurring expense template:',
  )
}

export async function createRecurringExpenseInstance(
  templateId: string,
  dueDate: string,
  amount: number,
  storeId: string,
): Promise<RecurringExpenseInstance> {
  await setStoreContext(storeId)
  // Every instance starts as pending. Nothing here looks for an earlier one with the same template
  // and due date, so a second call asks for a second row.
  return unwrap(
    await backendClient
      .from('recurring_expense_instances')
      .insert({ template_id: templateId, store_id: storeId, due_date: dueDate, amount, status: 'pending' })
      .select('*')
      .single(),
    'Error creating recurring expense instance:',
  )
}
