import { type BulkProductGroup, groupRowsIntoProducts } from '@/features/inventory/bulk/bulk-products'
import type { InventoryItem } from '@/services/product-records'

export interface BulkState {
  /** Every product as the grid shows it. */
  groups: readonly BulkProductGroup[]
  /** Those that the merchant has changed, as they are stored. */
  stored: ReadonlyMap<string, BulkProductGroup>
  /** Why products were not saved. */
  refusals: ReadonlyMap<string, string>
}

export type Change = (group: BulkProductGroup) => BulkProductGroup

export type BulkAction =
  | { type: 'change'; productId: string; change: Change }
  /** Something that is stored already, a picture: it leaves the other changes of the product as they are. */
  | { type: 'store'; productId: string; change: Change }
  | { type: 'saved'; sent: BulkProductGroup }
  | { type: 'refused'; productId: string; reason: string }

const isSame = (one: BulkProductGroup, other: BulkProductGroup) =>
  JSON.stringify(one) === JSON.stringify(other)

export function openBulkState(items: readonly InventoryItem[]): BulkState {
  return { groups: groupRowsIntoProducts(items), stored: new Map(), refusals: new Map() }
}

/** Holds a product against how it is stored: what was typed and typed back is no change. */
function withStored(state: BulkState, now: BulkProductGroup, stored: BulkProductGroup): BulkState {
  const changed = new Map(state.stored)
  const refusals = new Map(state.refusals)
  if (isSame(now, stored)) changed.delete(now.product_id)
  else changed.set(now.product_id, stored)
  refusals.delete(now.product_id)
  const groups = state.groups.map((group) => (group.product_id === now.product_id ? now : group))
  return { groups, stored: changed, refusals }
}

export function bulkReducer(state: BulkState, action: BulkAction): BulkState {
  const productId = action.type === 'saved' ? action.sent.product_id : action.productId
  const group = state.groups.find(({ product_id }) => product_id === productId)
  if (!group) return state
  const stored = state.stored.get(productId) ?? group
  switch (action.type) {
    case 'change':
      return withStored(state, action.change(group), stored)
    case 'store':
      return withStored(state, action.change(group), action.change(stored))
    case 'saved':
      // What was typed while it was on its way is not saved yet.
      return withStored(state, group, action.sent)
    case 'refused':
      return { ...state, refusals: new Map(state.refusals).set(productId, action.reason) }
  }
}
