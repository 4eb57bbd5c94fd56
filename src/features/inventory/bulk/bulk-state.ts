import type { InventoryItem } from '@/services/products/product-records'
import type { KeptPrices } from '../prices-to-keep'
import { type BulkProductGroup, groupRowsIntoProducts, variantPairs, wholeCount } from './bulk-products'

export interface BulkState {
  /** Every product as the grid shows it. */
  groups: readonly BulkProductGroup[]
  /** The stored values of the changed products. */
  stored: ReadonlyMap<string, BulkProductGroup>
  /** Save errors by product. */
  refusals: ReadonlyMap<string, string>
  /**
   * The newest stocks, by variant, which the grid shows. Its rows keep those that it opened with or saved last: a count may
   * have been made at any time since, so it is questioned if the stock has changed.
   */
  stocks: ReadonlyMap<string, number>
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
  return { groups: groupRowsIntoProducts(items), stored: new Map(), refusals: new Map(), stocks: new Map() }
}

/** Compares products with their stored values: an edit that was undone is no change. */
function withStored(state: BulkState, products: readonly BulkProductGroup[]): BulkState {
  const byId = new Map(products.map((group) => [group.product_id, group]))
  const changedProducts = new Map(state.stored)
  const refusals = new Map(state.refusals)
  for (const now of state.groups) {
    const storedGroup = byId.get(now.product_id)
    if (!storedGroup) continue
    if (isSame(now, storedGroup)) changedProducts.delete(now.product_id)
    else changedProducts.set(now.product_id, storedGroup)
    refusals.delete(now.product_id)
  }
  return { ...state, stored: changedProducts, refusals }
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

export const withPrices =
  (prices: KeptPrices): Change =>
  (group) => ({
    ...group,
    variants: group.variants.map((variant) => {
      const { price, cost_price } = prices.get(variant.variant_id) ?? {}
      return {
        ...variant,
        ...(price !== undefined && { price: String(price) }),
        ...(cost_price !== undefined && { cost_price: String(cost_price) }),
      }
    }),
  })

/** The stocks that a save has just written. */
const savedStocks = (state: BulkState, sentProducts: readonly BulkProductGroup[]) =>
  sentProducts.flatMap((now) =>
    variantPairs({ now, stored: state.stored.get(now.product_id) ?? now }).flatMap(
      ({ now: { variant_id: id, counts, stock }, stored }): [string, number][] =>
        counts === stored.counts ? [] : [[id, wholeCount(stock)]],
    ),
  )

export function bulkReducer(state: BulkState, action: BulkAction): BulkState {
  if (action.type === 'restocked') return { ...state, stocks: new Map([...state.stocks, ...action.stocks]) }
  // What was typed during the request is not saved yet.
  if (action.type === 'saved') {
    const stocks = new Map([...state.stocks, ...savedStocks(state, action.sent)])
    return withStored({ ...state, stocks }, action.sent)
  }
  const { productId } = action
  if (action.type === 'refused') {
    return { ...state, refusals: new Map(state.refusals).set(productId, action.reason) }
  }
  const group = state.groups.find(({ product_id }) => product_id === productId)
  if (!group) return state
  const storedGroup = state.stored.get(productId) ?? group
  const groups = state.groups.map((one) => (one === group ? action.change(one) : one))
  return withStored({ ...state, groups }, [
    action.type === 'store' ? action.change(storedGroup) : storedGroup,
  ])
}
