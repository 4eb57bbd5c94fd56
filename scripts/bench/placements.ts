/*
 * Opens 40 shops in marketplace mode, fills each with bookings and times the actions of one
 * advertising endpoint. Two actions are sent as an operator and three as the first shop's owner,
 * one after another. All of them carry the same body apart from the action's name.
 */
import { addOperator } from '../../backend/testing/operators.ts'
import { postAs } from '../../backend/testing/post-as.ts'
import { openShop } from '../../backend/testing/shops.ts'
import { figure, REQUEST_LIMIT_MS } from '../figures.ts'
import { openLargeStore } from '../open-large-store.ts'
import fillPlacements from './large-store/placements.ts'

/** The requests of the advertising pages, with 40 merchants of 200 bookings each. */
export async function benchPlacements(): Promise<string[]> {
  const { backend } = await openLargeStore()
  try {
    const { database } = backend
    await database.query(`update deployment_config set mode = 'marketplace'`)
    const shop = await openShop(backend, 'Seller')
    const otherShops = await Promise.all(Array.from({ length: 39 }, () => openShop(backend, 'Other')))
    // The shops are filled one at a time, and statistics are gathered once after the last.
    for (const { id } of [shop, ...otherShops]) await fillPlacements({ database, storeId: id })
    await database.script('analyze')
    const operator = await addOperator(backend)
    // Borrows the slot of an existing booking and asks for the week from today, so that the
    // availability check concerns a slot that is in use.
    const [window] = await database.query(
      'select slot_id, current_date::text as starts_at, (current_date + 7)::text as ends_at from ad_bookings limit 1',
    )
    const lines: string[] = []
    for (const [{ token }, action] of [
      [operator, 'revenue_summary'],
      [operator, 'list_bookings'],
      [shop, 'list_slots'],
      [shop, 'my_bookings'],
      [shop, 'check_availability'],
    ] as const) {
      const began = performance.now()
      const body = { action, merchant_store_id: shop.id, ...window }
      const { status } = await postAs(backend, token, 'functions/v1/marketplace-ads', body)
      // An error answer may come quickly, so it ends the run instead of being timed as a success.
      if (status !== 200) throw new Error(`${action} answered ${status}`)
      lines.push(`${action}: ${figure(performance.now() - began, REQUEST_LIMIT_MS)}`)
    }
    return lines
  } finally {
    await backend.close()
  }
}
