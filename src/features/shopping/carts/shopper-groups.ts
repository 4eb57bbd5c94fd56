/*
 * Folds flat rows of cart lines, stock holds and wishlist entries into one group per shopper, or
 * per product name for the most wished-for list. The exported group functions all rely on groupBy
 * and on rows sorted newest first. It also builds the email link that invites a shopper back.
 */
import type { Database } from '@/foundation/backend/database'
import { DAY_MS } from '@/foundation/locale/durations'
import { serverNow } from '@/foundation/runtime/server-clock'

type Functions = Database['public']['Functions']
type CartLineView = Functions['list_cart_lines']['Returns'][number]
type WishlistEntryView = Functions['list_wishlist_entries']['Returns'][number]
type AbandonedCheckout = Functions['list_abandoned_checkouts']['Returns'][number]

export interface Shopper {
  customer_id: string | null
  customer_name: string | null
  customer_email: string | null
  session_id?: string | null
}

/** Rows arrive newest first, so each group takes its shopper and its time from its first row. */
function groupBy<Row>(rows: readonly Row[], keyOf: (row: Row) => string) {
  const groups = new Map<string, { key: string; first: Row; items: Row[] }>()
  for (const row of rows) {
    const key = keyOf(row)
    const group = groups.get(key) ?? { key, first: row, items: [] }
    group.items.push(row)
    groups.set(key, group)
  }
  // A Map keeps insertion order, so groups come out in the order of their first rows, newest
  // first. Empty input gives an empty list.
  return [...groups.values()]
}

const shopperOf = ({ customer_id, customer_name, customer_email, session_id }: Shopper) => ({
  customer_id,
  customer_name,
  customer_email,
  session_id,
})
/**
 * Adds up quantities rather than rows: lines of 2 and 3 give 5, and no lines give 0.
 */
const unitsOf = (items: { quantity: number }[]) => items.reduce((sum, item) => sum + item.quantity, 0)

/**
 * A cart counts as abandoned once its newest line is at least a day old, with exactly 24 hours
 * included. The now parameter lets a caller fix the time.
 */
export const groupCarts = (lines: readonly CartLineView[], now = serverNow()) =>
  groupBy(lines, (line) => line.session_id).map(({ key, first, items }) => ({
    ...shopperOf(first),
    key,
    items,
    item_count: unitsOf(items),
    total_value: items.reduce((sum, line) => sum + line.total_price, 0),
    last_activity: first.updated_at,
    is_abandoned: Date.parse(first.updated_at) <= now - DAY_MS,
  }))

/**
 * A hold with neither a customer nor a session falls back to its own id, so unknown shoppers are
 * not merged into one group.
 */
export const groupCheckouts = (holds: readonly AbandonedCheckout[]) =>
  groupBy(holds, (hold) => hold.customer_id ?? hold.session_id ?? hold.id).map(({ key, first, items }) => ({
    ...shopperOf(first),
    key,
    item_count: unitsOf(items),
    last_activity: first.updated_at,
  }))

export const groupWishlists = (entries: readonly WishlistEntryView[]) =>
  groupBy(entries, (entry) => entry.customer_id).map(({ key, first, items }) => ({
    ...shopperOf(first),
    key,
    items,
    last_added: first.created_at,
  }))

/**
 * Counts entries, not quantities. The sort is stable, so names with equal counts stay in
 * newest-first order before the top five are taken.
 */
export const mostWishlisted = (entries: readonly WishlistEntryView[]) =>
  groupBy(entries, (entry) => entry.product_name)
    .map(({ key, items }) => ({ name: key, count: items.length }))
    .sort((a, b) => b.count - a.count)
    .slice(0, 5)

export type CartGroup = ReturnType<typeof groupCarts>[number]

/** The shopper typed the address, so it is encoded: it must not add recipients or headers. */
export function recoveryLink({
  customer_email,
  customer_name,
  item_count,
}: Shopper & { item_count: number }) {
  // Encoding also escapes the @, so the first one is put back to keep the address readable.
  // Further ones stay escaped.
  const address = encodeURIComponent(customer_email ?? '').replace('%40', '@')
  const body = `Hi ${customer_name || 'there'},\n\nYou left ${item_count} item(s) behind at checkout. Complete your purchase before they sell out!\n`
  return `mailto:${address}?subject=${encodeURIComponent('You left items in your cart')}&body=${encodeURIComponent(body)}`
}
