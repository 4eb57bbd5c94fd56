/*
 * Gives a store its starting data: roles, settings, accounts, categories, specification templates
 * and collections. setupStoreAccounting runs the steps one after another, turns what a step throws
 * into a line of the error list and gathers the row counts; setupStoreAccountingWithRetry repeats
 * such a run while it has nothing important to show. The steps for roles, accounts and settings
 * set the store context, look at what is there and insert the rest, so they can run again. They
 * take a unique violation as a sign that a parallel run got there first.
 */
import { PostgrestError, type PostgrestSingleResponse } from '@supabase/postgrest-js'
import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import { normalizeBackendError } from '@/foundation/backend/backend-errors'
import type { Row } from '@/foundation/backend/records'
import { isUniqueViolation, unwrap } from '@/foundation/backend/unwrap'
import { newId } from '@/foundation/runtime/new-id'
import { settings } from '@/foundation/runtime/settings'
import { provisionExpenseCategories } from '@/services/expenses/category-templates'
import { provisionSpecTemplates } from '@/services/provisioning/spec-templates'

export interface StoreSetupOptions {
  /** Selects the expense categories; without it there are none. */
  businessType?: string
  includeOptionalCategories?: boolean
  /**
   * Inserted whether or not there is a businessType, and counted in categoriesCreated together
   * with the template ones.
   */
  customCategories?: { name: string; budget: number }[]
}

export interface StoreSetupResult {
  /**
   * The length of the list that the roles step returns, so a store that had its roles before the
   * run still counts them here.
   */
  rolesCreated: number
  accountsCreated: number
  /** Expense categories. */
  categoriesCreated: number
  productCategoriesCreated: number
  templatesCreated: number
  /**
   * Messages of failed steps and of single failed rows. A step can add several, and success is
   * true exactly when the list is empty.
   */
  errors: string[]
  success: boolean
  /**
   * Set by setupStoreAccountingWithRetry alone; a plain setup leaves it out.
   */
  attemptsUsed?: number
}

/** The roles and accounts that every store starts with are defined and created by the backend. */
export async function storeDefaults() {
  return unwrap(await backendClient.rpc('store_defaults'), 'Error fetching the defaults of a store:')
}

/** Inserts what a store lacks. A conflict means that someone else was faster; then all rows are read again. */
async function addMissing<Default, Existing, Stored>(
  defaults: Default[],
  existing: Existing[],
  isSame: (row: Default, one: Existing) => boolean,
  insert: (missing: Default[]) => PromiseLike<PostgrestSingleResponse<Stored[]>>,
  readAll: () => PromiseLike<PostgrestSingleResponse<Stored[]>>,
): Promise<(Existing | Stored)[]> {
  // isSame decides what counts as present: defaults A, B and C against an existing A leave B and C
  // to insert.
  const missingRows = defaults.filter((row) => !existing.some((one) => isSame(row, one)))
  // Returns the rows in the narrow form in which the caller selected them, hence the union in the
  // return type.
  if (!missingRows.length) return existing
  const { data, error } = await insert(missingRows)
  // These are the rows just inserted, without those that were there before.
  if (!error) return data
  if (!isUniqueViolation(error)) throw new PostgrestError(error)
  return (await readAll()).data ?? []
}

export async function createDefaultStoreRoles(
  storeId: string,
): Promise<(Row<'roles'> | Pick<Row<'roles'>, 'name'>)[]> {
  await setStoreContext(storeId)
  const { roles } = await storeDefaults()
  // The names are enough for the comparison. A failed read counts as no roles: the insert then
  // tries the whole set, and a unique violation leads to the full read.
  const existing = await backendClient.from('roles').select('name').eq('store_id', storeId)
  return addMissing(
    roles,
    existing.data ?? [],
    (role, one) => role.name === one.name,
    (missing) =>
      backendClient
        .from('roles')
        .insert(missing.map((role) => ({ ...role, store_id: storeId })))
        .select('*'),
    () => backendClient.from('roles').select('*').eq('store_id', storeId),
  )
}

export async function ensureStandardAccountTypes(storeId: string): Promise<void> {
  await setStoreContext(storeId)
  const { account_types: types } = await storeDefaults()
  const existing = await backendClient.from('account_types').select('id').eq('store_id', storeId)
  if (existing.error) console.error('Failed to fetch existing account_types:', existing.error)
  // After a failed read there is no data, the optional call gives undefined and each type stays in
  // the list. The insert then finds out what exists.
  const missingTypes = types.filter((type) => !existing.data?.some(({ id }) => id === type.id))
  if (!missingTypes.length) return
  const { error } = await backendClient
    .from('account_types')
    .insert(missingTypes.map((type) => ({ ...type, store_id: storeId })))
  if (error && !isUniqueViolation(error)) throw new PostgrestError(error)
}

export async function createStandardChartOfAccounts(
  storeId: string,
): Promise<(Row<'chart_of_accounts'> | Pick<Row<'chart_of_accounts'>, 'account_code'>)[]> {
  // Goes first for two reasons: the types are in place before the accounts, and it sets the store
  // context on which the queries below rely.
  await ensureStandardAccountTypes(storeId)
  const { accounts } = await storeDefaults()
  const existing = await backendClient
    .from('chart_of_accounts')
    .select('account_code')
    .eq('store_id', storeId)
  return addMissing(
    accounts,
    existing.data ?? [],
    (account, one) => account.account_code === one.account_code,
    (missing) =>
      backendClient
        .from('chart_of_accounts')
        .insert(missing.map((account) => ({ ...account, store_id: storeId })))
        .select('*'),
    () => backendClient.from('chart_of_accounts').select('*').eq('store_id', storeId),
  )
}

/** Nothing to do: the standard accounts come with the store. For callers that await it before they post. */
export async function ensureRequiredAccounts(_storeId?: string): Promise<true> {
  return true
}

/** The columns' own defaults say the rest: round the total, show the breakdown, ask for certificates. */
export async function initializeTaxSettings(storeId: string): Promise<void> {
  await setStoreContext(storeId)
  const { data } = await backendClient.from('tax_settings').select('id').eq('store_id', storeId).maybeSingle()
  // maybeSingle gives null without an error when there is no row, so a store that has its settings
  // keeps them unchanged.
  if (data) return
  const { error } = await backendClient.from('tax_settings').insert({ store_id: storeId })
  // Two runs can both find no row above. The slower insert then breaks the unique rule, which
  // means that the settings exist.
  if (error && !isUniqueViolation(error)) throw new PostgrestError(error)
}

/** Every method starts switched off; the merchant switches on what the store accepts. */
export async function initializePaymentSettings(storeId: string): Promise<void> {
  await setStoreContext(storeId)
  const { data } = await backendClient
    .from('payment_settings')
    .select('id')
    .eq('store_id', storeId)
    .maybeSingle()
  if (data) return
  // The callback address is written with the first insert only; a row that exists keeps the
  // address it has.
  const { error } = await backendClient.from('payment_settings').insert({
    store_id: storeId,
    mpesa_callback_url: `${settings.backendUrl}/functions/v1/mpesa-callback`,
  })
  if (error && !isUniqueViolation(error)) throw new PostgrestError(error)
}

export async function createMasterProductCategories(storeId: string): Promise<Row<'categories'>[]> {
  await setStoreContext(storeId)
  unwrap(
    await backendClient.rpc('provision_store_categories', { p_store_id: storeId }),
    'Failed to provision product categories:',
  )
  // Reads the store's whole set after the procedure, so categories from an earlier run are in the
  // result and in the count made from it.
  const { data } = await backendClient.from('categories').select('*').eq('store_id', storeId)
  return data ?? []
}

const NOTHING_CREATED = {
  rolesCreated: 0,
  accountsCreated: 0,
  categoriesCreated: 0,
  productCategoriesCreated: 0,
  templatesCreated: 0,
}

/** Fills a new store with what the first day needs. A step that fails stops no other; it never throws. */
export async function setupStoreAccounting(
  storeId: string,
  { businessType, includeOptionalCategories = false, customCategories = [] }: StoreSetupOptions = {},
): Promise<StoreSetupResult> {
  const result = { ...NOTHING_CREATED }
  const errors: string[] = []
  // The await inside the try is what catches a rejected promise; returning the promise instead
  // would let the failure end the whole setup.
  const step = async (failure: string, work: () => Promise<void>) => {
    try {
      await work()
    } catch (error) {
      errors.push(`${failure}: ${normalizeBackendError(error).message}`)
    }
  }

  await step('Failed to create default roles', async () => {
    result.rolesCreated = (await createDefaultStoreRoles(storeId)).length
  })
  await step('Failed to initialize payment settings', () => initializePaymentSettings(storeId))
  await step('Failed to initialize tax settings', () => initializeTaxSettings(storeId))
  await step('Failed to create chart of accounts', async () => {
    result.accountsCreated = (await createStandardChartOfAccounts(storeId)).length
  })
  if (businessType) {
    await step('Failed to create expense categories', async () => {
      const madeCount = await provisionExpenseCategories(storeId, businessType, includeOptionalCategories)
      result.categoriesCreated = madeCount.created
      // This call reports failures in its result too, not just by throwing, so they are copied or
      // the run would pass as a success.
      errors.push(...madeCount.errors)
    })
  }
  await step('Failed to create master product categories', async () => {
    result.productCategoriesCreated = (await createMasterProductCategories(storeId)).length
  })
  await step('Failed to create master specification templates', async () => {
    const madeCount = await provisionSpecTemplates(storeId)
    result.templatesCreated = madeCount.templatesCreated
    if (madeCount.error) errors.push(`Failed to create specification templates: ${madeCount.error}`)
  })
  await step('Failed to create custom categories', async () => {
    // One insert per category, so that a refused row costs only itself: if the second of three is
    // refused, the count grows by 2 and the errors by one line.
    for (const { name, budget } of customCategories) {
      const { error } = await backendClient
        .from('expense_categories')
        .insert({ id: newId(), store_id: storeId, name, budget, spent: 0 })
      if (error) errors.push(`Failed to create custom category ${name}: ${error.message}`)
      else result.categoriesCreated++
    }
  })
  await step('Failed to provision default collections', async () => {
    unwrap(await backendClient.rpc('provision_default_collections', { p_store_id: storeId }))
  })

  const success = errors.length === 0
  console.log('Store setup:', { ...result, errors: errors.length, success })
  return { ...result, errors, success }
}

/** Tries again at once while nothing at all could be created; what a partial result lacks, a later run adds. */
export async function setupStoreAccountingWithRetry(
  storeId: string,
  options: StoreSetupOptions = {},
  maxAttempts = 3,
): Promise<StoreSetupResult & { attemptsUsed: number }> {
  let lastError = 'Unknown error'
  for (let attemptsUsed = 1; attemptsUsed <= maxAttempts; attemptsUsed++) {
    const result = await setupStoreAccounting(storeId, options)
    // Roles and templates are left out: a run that made roles but no accounts or categories is
    // tried again.
    const partly = result.accountsCreated + result.categoriesCreated + result.productCategoriesCreated > 0
    // Success is enough by itself, even with counts of 0. A partial result is returned with its
    // errors and success false, so callers must look at both.
    if (result.success || partly) return { ...result, attemptsUsed }
    lastError = `Setup failed: ${result.errors.join(', ')}`
  }
  // Reached when the attempts are used up. The message carries the errors of the last attempt, and
  // the counts go back to 0.
  return {
    ...NOTHING_CREATED,
    errors: [`All ${maxAttempts} attempts failed. Last error: ${lastError}`],
    success: false,
    attemptsUsed: maxAttempts,
  }
}
