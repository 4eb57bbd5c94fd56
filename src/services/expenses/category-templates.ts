/*
 * Reads a store's templates for expense categories and copies a choice of them into its real
 * categories. Both ways of copying set the store context, select templates and hand them to
 * `copyTemplates`, which compares names, inserts what is new and counts the outcome. The templates
 * themselves are not changed. The private helpers rely on their callers to have set the store
 * context.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import type { Row } from '@/foundation/backend/records'
import { unwrap } from '@/foundation/backend/unwrap'
import { newId } from '@/foundation/runtime/new-id'

export type ExpenseCategoryTemplate = Row<'expense_category_templates'>

export const EXPENSE_TEMPLATE_BUSINESS_TYPES = [
  { value: 'retail', label: 'Retail Business', description: 'Stores selling physical products to consumers' },
] as const

export interface ProvisionedCategories {
  created: number
  skipped: number
  errors: string[]
}

const templatesOf = (storeId: string) =>
  backendClient.from('expense_category_templates').select('*').eq('store_id', storeId).order('sort_order')

/**
 * An absent or empty `businessType` gives the templates for all types. An empty `storeId` is
 * refused before a request is made.
 */
export async function getExpenseCategoryTemplates(
  storeId: string,
  businessType?: string,
): Promise<ExpenseCategoryTemplate[]> {
  if (!storeId) throw new Error('storeId is required')
  await setStoreContext(storeId)
  const all = templatesOf(storeId)
  return unwrap(
    await (businessType ? all.eq('business_type', businessType) : all),
    'Error fetching expense category templates:',
  )
}

export const expenseCategoryTemplatesQuery = (storeId: string, businessType: string) =>
  queryOptions({
    queryKey: [storeId, 'expense-category-templates', businessType],
    queryFn: () => getExpenseCategoryTemplates(storeId, businessType),
  })

/** Skips the names that the store has, or had before it deleted them. */
async function copyTemplates(
  storeId: string,
  templates: ExpenseCategoryTemplate[],
): Promise<ProvisionedCategories> {
  const existingCategories = unwrap(
    await backendClient.from('expense_categories').select('name').eq('store_id', storeId),
  )
  const names = new Set(existingCategories.map(({ name }) => name.toLowerCase()))
  const result: ProvisionedCategories = { created: 0, skipped: 0, errors: [] }
  // Inserts one at a time, so a failure is noted in `errors` and the rest still go ahead; nothing
  // is rolled back. The three outcomes add up to the number of templates. As the names decide, a
  // second run skips what the first created.
  for (const { category_name: name, default_budget: budget } of templates) {
    if (names.has(name.toLowerCase())) {
      result.skipped++
      continue
    }
    const { error } = await backendClient
      .from('expense_categories')
      .insert({ id: newId(), store_id: storeId, name, budget })
    if (error) result.errors.push(`Failed to create ${name}: ${error.message}`)
    else result.created++
  }
  return result
}

/** Gives a store the expense categories of its kind of business. */
export async function provisionExpenseCategories(
  storeId: string,
  businessType: string,
  includeOptional = false,
): Promise<ProvisionedCategories> {
  await setStoreContext(storeId)
  const businessTemplates = templatesOf(storeId).eq('business_type', businessType)
  const templates = await (includeOptional ? businessTemplates : businessTemplates.eq('is_essential', true))
  return copyTemplates(storeId, unwrap(templates, 'Error provisioning expense categories:'))
}

/**
 * Ids that belong to another store, or to no template, are left out without being counted. The
 * rest are copied in `sort_order`, not in the order of `templateIds`, whether essential or not.
 */
export async function createExpenseCategoriesFromTemplates(
  storeId: string,
  templateIds: string[],
): Promise<ProvisionedCategories> {
  await setStoreContext(storeId)
  const templates = await templatesOf(storeId).in('id', templateIds)
  return copyTemplates(storeId, unwrap(templates, 'Error bulk creating categories from templates:'))
}
