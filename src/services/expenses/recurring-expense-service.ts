/*
 * Stores the templates of recurring expenses and asks the backend to turn them into expenses.
 * Creating, changing and deleting go to the tables directly, while processing and approving are
 * database functions, since these also pay and post. The dates of the calendar are projected in
 * the client from each template's next due date. Functions that reach the backend first wait for
 * `setStoreContext`, then name the store in the request, and pass the response through `unwrap`,
 * which yields the data or throws.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient, DEFAULT_QUERY_CAP, setStoreContext } from '@/foundation/backend/backend-client'
import type { NewRow, Row } from '@/foundation/backend/records'
import { isUniqueViolation, unwrap } from '@/foundation/backend/unwrap'
import { projectDueDates } from '@/services/expenses/recurrence'

export type RecurringExpenseTemplate = Row<'recurring_expense_templates'> & {
  expense_categories: { name: string } | null
}
export type RecurringExpenseInstance = Row<'recurring_expense_instances'>
/**
 * The template is never null here, because the query drops instances that have none.
 */
export type PendingRecurringInstance = RecurringExpenseInstance & {
  template: Row<'recurring_expense_templates'>
}

/** The backend sets the due date and the author. */
export type RecurringTemplateInput = Omit<
  NewRow<'recurring_expense_templates'>,
  'id' | 'store_id' | 'next_due_date' | 'created_by'
>

export interface RecurringProcessingResult {
  /** The due templates, with those that now wait for approval or failed. */
  processed: number
  /**
   * Counts expenses actually made. A template that waits for approval raises `processed` but
   * neither this nor `errors`.
   */
  created: number
  errors: string[]
}

export interface UpcomingRecurringExpense {
  template: RecurringExpenseTemplate
  /**
   * In ascending order, at most ten, and not empty in what `getUpcomingRecurringExpenses` returns.
   */
  upcoming_dates: string[]
}

/**
 * Used by reads and writes alike, so that a saved template has the same shape as a fetched one.
 */
const WITH_CATEGORY = '*, expense_categories(name)'

/**
 * Just builds the request. It is sent when a caller awaits it, so callers can still add filters,
 * an order or a limit.
 */
const templatesOf = (storeId: string) =>
  backendClient.from('recurring_expense_templates').select(WITH_CATEGORY).eq('store_id', storeId)

export async function getRecurringExpenseTemplates(
  storeId: string,
  activeOnly = false,
): Promise<RecurringExpenseTemplate[]> {
  await setStoreContext(storeId)
  const all = templatesOf(storeId).order('name').limit(DEFAULT_QUERY_CAP)
  return unwrap(
    await (activeOnly ? all.eq('is_active', true) : all),
    'Error fetching recurring expense templates:',
  )
}

export const recurringTemplatesQuery = (storeId: string) =>
  queryOptions({
    queryKey: [storeId, 'expenses', 'recurring', 'templates'],
    // Fetches inactive templates too. The key starts with the store, which keeps the cached lists
    // of two stores apart.
    queryFn: () => getRecurringExpenseTemplates(storeId),
    staleTime: 0,
  })

export async function getRecurringExpenseTemplate(
  storeId: string,
  id: string,
): Promise<RecurringExpenseTemplate> {
  await setStoreContext(storeId)
  // `single` turns a missing row into an error, and so does an id that belongs to another store.
  return unwrap(
    await templatesOf(storeId).eq('id', id).single(),
    'Error fetching recurring expense template:',
  )
}

/** `id` is the idempotency key, as in `createExpense`: a second template would pay everything twice. */
export async function createRecurringExpenseTemplate(
  storeId: string,
  template: RecurringTemplateInput & { id: string },
): Promise<RecurringExpenseTemplate> {
  await setStoreContext(storeId)
  const response = await backendClient
    .from('recurring_expense_templates')
    .insert({ ...template, store_id: storeId })
    .select(WITH_CATEGORY)
    .single()
  // The id was stored by an earlier attempt whose response may have been lost, so the same values
  // are written as an update. That update also matches the store, so an id taken in another store
  // ends in an error and changes nothing there.
  if (response.error && isUniqueViolation(response.error))
    return updateRecurringExpenseTemplate(storeId, template)
  return unwrap(response, 'Error creating recurring expense template:')
}

/** A new frequency or start date anchors the schedule on the start date again. */
export async function updateRecurringExpenseTemplate(
  storeId: string,
  { id, ...changes }: Partial<RecurringTemplateInput> & { id: string },
): Promise<RecurringExpenseTemplate> {
  await setStoreContext(storeId)
  // Fields left out of `changes` keep their values. The returned row carries the due date that the
  // backend worked out, so callers should use it instead of calculating their own.
  return unwrap(
    await backendClient
      .from('recurring_expense_templates')
      .update(changes)
      .match({ id, store_id: storeId })
      .select(WITH_CATEGORY)
      .single(),
    'Error updating recurring expense template:',
  )
}

/** For good; what was made from the template stays. */
export async function deleteRecurringExpenseTemplate(storeId: string, id: string): Promise<void> {
  await setStoreContext(storeId)
  // No row is asked for in return, so deleting a template that is already gone passes without an
  // error.
  unwrap(
    await backendClient.from('recurring_expense_templates').delete().match({ id, store_id: storeId }),
    'Error deleting recurring expense template:',
  )
}

/**
 * Records one due date of a template without paying it; the instance waits as pending until it is
 * approved.
 */
export async function createRecurringExpenseInstance(
  storeId: string,
  instance: Pick<RecurringExpenseInstance, 'template_id' | 'due_date' | 'amount'>,
): Promise<RecurringExpenseInstance> {
  await setStoreContext(storeId)
  return unwrap(
    await backendClient
      .from('recurring_expense_instances')
      .insert({ ...instance, store_id: storeId })
      .select('*')
      .single(),
    'Error creating recurring expense instance:',
  )
}

/**
 * Handles one due date per template and call, so a template that is several periods behind needs
 * several calls. The failure of one template is reported in `errors`, whereas a refused call
 * throws. Calls at the same time do not create an expense twice.
 */
export async function processRecurringExpenses(storeId: string): Promise<RecurringProcessingResult> {
  await setStoreContext(storeId)
  return unwrap(
    await backendClient.rpc('process_recurring_expenses', { p_store_id: storeId }),
    'Error processing recurring expenses:',
  )
}

/** Approves in the caller's name, and returns the id of the paid expense that this makes. */
export async function approveRecurringExpenseInstance(storeId: string, id: string): Promise<string> {
  await setStoreContext(storeId)
  return unwrap(
    await backendClient.rpc('approve_recurring_expense', { p_store_id: storeId, p_instance_id: id }),
    'Error approving recurring expense instance:',
  )
}

/**
 * The caller passes `today`, since the day depends on the store's time zone. What falls due today
 * is left out; the projection starts tomorrow.
 */
export async function getUpcomingRecurringExpenses(
  storeId: string,
  today: string,
  daysAhead = 30,
): Promise<UpcomingRecurringExpense[]> {
  const templates = await getRecurringExpenseTemplates(storeId, true)
  return templates
    .map((template) => ({ template, upcoming_dates: projectDueDates(template, today, daysAhead) }))
    .filter(({ upcoming_dates }) => upcoming_dates.length > 0)
}

export async function getPendingRecurringInstances(storeId: string): Promise<PendingRecurringInstance[]> {
  await setStoreContext(storeId)
  // `!inner` leaves out instances whose template no longer exists. The earliest due date comes
  // first, so the cap cuts off the latest ones.
  return unwrap(
    await backendClient
      .from('recurring_expense_instances')
      .select('*, template:recurring_expense_templates!inner(*)')
      .match({ store_id: storeId, status: 'pending' })
      .order('due_date')
      .limit(DEFAULT_QUERY_CAP),
    'Error fetching pending recurring instances:',
  )
}

export const recurringCalendarQuery = (storeId: string, today: string, daysAhead: number) =>
  queryOptions({
    queryKey: [storeId, 'expenses', 'recurring', 'calendar', today, daysAhead],
    // Both lists load side by side, and if either fails the whole query fails. The day is part of
    // the key, so after midnight the calendar is fetched anew instead of showing yesterday's.
    queryFn: async () => {
      const [upcoming, pending] = await Promise.all([
        getUpcomingRecurringExpenses(storeId, today, daysAhead),
        getPendingRecurringInstances(storeId),
      ])
      return { upcoming, pending }
    },
    staleTime: 0,
  })
