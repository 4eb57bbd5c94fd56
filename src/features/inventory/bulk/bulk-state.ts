import type { InventoryItem } from '@/services/products/product-records'
import { type BulkProductGroup, groupRowsIntoProducts } from './bulk-products'

export interface BulkState {
  /** Every product as the grid shows it. */
  groups: readonly BulkProductGroup[]
  /** The stored values of the changed products. */
  stored: ReadonlyMap<string, BulkProductGroup>
  /** Save errors by product. */
  refusals: ReadonlyMap<string, string>
}

export type Change = (group: BulkProductGroup) => BulkProductGroup

export type BulkAction =
  | { type: 'change'; productId: string; change: Change }
  /** A change that is already saved, such as an image; the product's other changes stay pending. */
  | { type: 'store'; productId: string; change: Change }
  /** The stocks of variants as they are now. */
  | { type: 'restocked'; stocks: ReadonlyMap<string, number> }
  | { type: 'saved'; sent: readonly BulkProductGroup[] }
  | { type: 'refused'; productId: string; reason: string }

const isSame = (one: BulkProductGroup, other: BulkProductGroup) =>
  JSON.stringify(one) === JSON.stringify(other)

export function openBulkState(items: readonly InventoryItem[]): BulkState {
  return { groups: groupRowsIntoProducts(items), stored: new Map(), refusals: new Map() }
}

/** Compares products with their stored values: an edit that was undone is no change. */
function withStored(state: BulkState, products: readonly BulkProductGroup[]): BulkState {
  const byId = new Map(products.map((group) => [group.product_id, group]))
  const changed = new Map(state.stored)
  const refusals = new Map(state.refusals)
  for (const now of state.groups) {
    const stored = byId.get(now.product_id)
    if (!stored) continue
    if (isSame(now, stored)) changed.delete(now.product_id)
    else changed.set(now.product_id, stored)
    refusals.delete(now.product_id)
  }
  return { groups: state.groups, stored: changed, refusals }
}

export const withStocks =
  (stocks: ReadonlyMap<string, number | undefined>): Change =>
  (group) => ({
    ...group,
    variants: group.variants.map((variant) => {
      const stock = stocks.get(variant.variant_id)
      return stock === undefined ? variant : { ...variant, stock: String(stock) }
    }),
  })

/** A stock that was typed over keeps the number that it was typed over, so that its save can tell if goods were sold since. */
function restock(state: BulkState, stocks: ReadonlyMap<string, number>): BulkState {
  let next = state
  for (const group of state.groups) {
    const stored = state.stored.get(group.product_id) ?? group
    const moved = new Map(
      stored.variants.flatMap(({ variant_id: id, stock }) => {
        const now = stocks.get(id)
        const isTyped = group.variants.find(({ variant_id }) => variant_id === id)?.stock !== stock
        return now === undefined || String(now) === stock || isTyped ? [] : [[id, now]]
      }),
    )
    const store = { type: 'store', productId: group.product_id, change: withStocks(moved) } as const
    if (moved.size > 0) next = bulkReducer(next, store)
  }
  return next
}

export function bulkReducer(state: BulkState, action: BulkAction): BulkState {
  if (action.type === 'restocked') return restock(state, action.stocks)
  // What was typed during the request is not saved yet.
  if (action.type === 'saved') return withStored(state, action.sent)
  const { productId } = action
  if (action.type === 'refused') {
    return { ...state, refusals: new Map(state.refusals).set(productId, action.reason) }
  }
  const group = state.groups.find(({ product_id }) => product_id === productId)
  if (!group) return state
  const stored = state.stored.get(productId) ?? group
  const groups = state.groups.map((one) => (one === group ? action.change(one) : one))
  return withStored({ ...state, groups }, [action.type === 'store' ? action.change(stored) : stored])
}
