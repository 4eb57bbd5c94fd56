/*
 * Times the searches, sums, budgets and recurring run of the expenses page. The argument objects
 * build on each other, from store to year to page, so the requests cover the same store and
 * period.
 */
import { timeEach } from '../figures.ts'
import { openLargeStore } from '../open-large-store.ts'
import fillExpenses from './large-store/expenses.ts'

/** The requests of the expenses page, with 20,000 expenses and 100 due templates. */
export async function benchExpenses(): Promise<string[]> {
  const { backend, ...shop } = await openLargeStore([fillExpenses])
  try {
    const client = backend.client(shop.token)
    // Gives a calendar date in UTC. The filled expenses spread over 730 days, so the span from
    // daysAgo(365) to daysAgo(0) takes in about half of them.
    const daysAgo = (days: number) => new Date(Date.now() - days * 86_400_000).toISOString().slice(0, 10)
    const store = { p_store_id: shop.id }
    const year = { ...store, p_from: daysAgo(365), p_to: daysAgo(0), p_deleted: false }
    const page = { ...year, p_offset: 0, p_limit: 15 }
    const requests = {
      'A page of a year': client.rpc('search_expenses', { ...page, p_search: '' }),
      'A search in a year': client.rpc('search_expenses', { ...page, p_search: 'rent' }),
      'The sums of a year': client.rpc('sum_expenses', year),
      'The budgets': client.rpc('sum_category_spending', { ...store, p_day: daysAgo(0) }),
      'A run of 100 templates': client.rpc('process_recurring_expenses', store),
    }
    return await timeEach(requests)
  } finally {
    await backend.close()
  }
}
