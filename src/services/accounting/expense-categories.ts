/*
 * Fills a store's expense categories from its templates, one insert at a time. A failed read of
 * the templates throws, while a failed insert only adds a message to the result, so a run can end
 * partly done.
 */
import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import { normalizeBackendError } from '@/foundation/backend/backend-errors'
import { unwrap } from '@/foundation/backend/unwrap'

export interface ProvisionedCategories {
  created: number
  skipped: number
  errors: string[]
}

/** Copies the store's templates for its kind of business into expense categories, those it has had before left out. */
export async function provisionExpenseCategories(
  storeId: string,
  businessType: string,
  includeOptional = false,
): Promise<ProvisionedCategories> {
  await setStoreContext(storeId)
  const known = await backendClient.from('expense_categories').select('name').eq('store_id', storeId)
  // Names are compared in lower case, so an existing "rent" keeps out a template called "Rent".
  const names = new Set(known.data?.map(({ name }) => name.toLowerCase()))

  const offered = backendClient
    .from('expense_category_templates')
    .select('category_name, default_budget')
    .eq('store_id', storeId)
    .eq('business_type', businessType)
  const templates = unwrap(
    await (includeOptional ? offered : offered.eq('is_essential', true)).order('sort_order'),
    'Error provisioning expense categories:',
  )

  const result: ProvisionedCategories = { created: 0, skipped: 0, errors: [] }
  // Each template ends in exactly one of the three tallies: 5 templates with 2 known and 1 refused
  // give created 2, skipped 2 and one error.
  for (const { category_name: name, default_budget: budget } of templates) {
    if (names.has(name.toLowerCase())) {
      result.skipped++
      continue
    }
    try {
      // A refusal comes back as a value and a broken call as an exception; neither stops the loop.
      const { error } = await backendClient
        .from('expense_categories')
        .insert({ store_id: storeId, name, budget, spent: 0 })
      if (error) result.errors.push(`Failed to create ${name}: ${error.message}`)
      else result.created++
    } catch (error) {
      result.errors.push(`Error processing ${name}: ${normalizeBackendError(error).message}`)
    }
  }
  return result
}
