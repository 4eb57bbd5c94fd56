import { attributesText, type CartItem } from '@/services/checkout/cart'
import type { FreeLine } from '@/services/checkout/sale-payload'
import type { TillProduct } from '@/services/products/till-products'

/** A cart may wait overnight, but what it shows is what the checkout charges, and what there is. */
export const asListed = (cart: CartItem[], byVariant: ReadonlyMap<string, TillProduct>): CartItem[] =>
  cart.map((line) => {
    const { price, stock } = byVariant.get(line.variant_id) ?? line
    return { ...line, price, stock }
  })

/** The cart after a change, or why it stays as it was. */
export type CartChange = { cart: CartItem[]; refusal?: undefined } | { refusal: string }

/** What a scan or click has done: put one more into the cart, or said which unit one of those in it is. */
export type CartAddition = 'added' | 'identified'

const noMoreThan = ({ name }: TillProduct, stock: number): CartChange => ({
  refusal: `Cannot add more ${name}. Maximum stock available: ${stock}`,
})

/** What can be given away of the gifts, once the cart's own goods are off the shelf. */
export function giftsInStock(
  cart: readonly CartItem[],
  gifts: readonly FreeLine[],
  stock: ReadonlyMap<string, number>,
): FreeLine[] {
  const left = new Map(stock)
  const take = (variantId: string, units: number) => {
    const rest = left.get(variantId) ?? units
    left.set(variantId, rest - units)
    return Math.max(0, Math.min(units, rest))
  }
  for (const { variant_id, quantity } of cart) take(variant_id, quantity)
  return gifts.flatMap((gift) => {
    const quantity = take(gift.variantId, gift.quantity)
    return quantity > 0 ? [{ ...gift, quantity }] : []
  })
}

export const unitsIn = (lines: readonly Pick<CartItem, 'quantity'>[]) =>
  lines.reduce((sum, { quantity }) => sum + quantity, 0)

/** A line's variant name and attributes. The only variant of a simple product has a placeholder for a name. */
export function variantText({ variant_name, variant_attributes, has_variants }: CartItem): string {
  const name = !has_variants && variant_name === 'Default' ? null : variant_name
  return [name, attributesText(variant_attributes)].filter(Boolean).join(' · ')
}

/** The rows whose lines, free ones included, exceed the stock. */
export function shortages(lines: readonly CartItem[], byVariant: ReadonlyMap<string, TillProduct>) {
  const units = new Map<string, number>()
  for (const { variant_id, quantity } of lines) units.set(variant_id, (units.get(variant_id) ?? 0) + quantity)
  return [...units].flatMap(([variantId, wantedUnits]) => {
    const row = byVariant.get(variantId)
    return row && row.stock < wantedUnits ? [{ row, wanted: wantedUnits }] : []
  })
}

/** What tells which units a line stands for. */
export type CartUnits = Pick<CartItem, 'variant_id' | 'tracking_mode' | 'quantity' | 'scannedBarcodes'>

/** How many units of a line were counted without a scan, of goods whose units have codes of their own. */
export const unscannedUnits = ({ tracking_mode, quantity, scannedBarcodes = [] }: CartUnits) =>
  tracking_mode === 'barcode' ? Math.max(0, quantity - scannedBarcodes.length) : 0

/**
 * Of the oldest units, those that a line takes in place of unscanned ones. `lines` are all of the sale, whose earlier ones
 * come first.
 */
export function takenUnits(
  lines: readonly CartUnits[],
  line: CartUnits,
  oldestCodes: readonly string[],
): string[] {
  const sameGoods = lines.filter(({ variant_id }) => variant_id === line.variant_id)
  const earlierLines = sameGoods.slice(0, sameGoods.indexOf(line))
  const start = earlierLines.reduce((sum, one) => sum + unscannedUnits(one), 0)
  return oldestCodes.filter((code) => !holdsUnit(sameGoods, code)).slice(start, start + unscannedUnits(line))
}

/** The cart after units were sold or packed elsewhere: the next scans say which ones take their place. */
export const withoutUnits = (cart: readonly CartItem[], codes: readonly string[]): CartItem[] =>
  cart.map((line) => ({
    ...line,
    scannedBarcodes: line.scannedBarcodes?.filter((code) => !codes.includes(code)),
  }))

export const holdsUnit = (cart: readonly CartUnits[], code: string) =>
  cart.some(({ scannedBarcodes }) => scannedBarcodes?.includes(code))

/**
 * Adds one more of a row to the cart; `unitCode` identifies the unit, where units have their own codes. It is that of a unit
 * already there if one was counted without a scan.
 */
export function addToCart(cart: CartItem[], row: TillProduct, unitCode?: string): CartChange {
  const isCoded = row.tracking_mode === 'barcode'
  const codes = isCoded && unitCode ? [unitCode] : []
  const line = cart.find(({ variant_id }) => variant_id === row.variant_id)
  if (!line) {
    if (row.stock === 0) return { refusal: `${row.name} is out of stock` }
    const { scannedBarcodes: _, ...fields } = row
    return { cart: [...cart, { ...fields, quantity: 1, ...(codes.length && { scannedBarcodes: codes }) }] }
  }
  if (!isCoded && line.quantity >= row.stock) return noMoreThan(row, row.stock)
  const scannedBarcodes = [...(line.scannedBarcodes ?? []), ...codes]
  const increasedLine = {
    ...line,
    quantity: codes.length && unscannedUnits(line) ? line.quantity : line.quantity + 1,
    refused: undefined,
    before: undefined,
    ...(scannedBarcodes.length && { scannedBarcodes }),
  }
  return { cart: cart.map((one) => (one === line ? increasedLine : one)) }
}

/** Sets how many of a line there are, none removing it. `row` is the catalogue's, whose stock is the limit. */
export function setQuantity(
  cart: CartItem[],
  variantId: string,
  quantity: number,
  row: TillProduct | undefined,
  isTyped?: boolean,
): CartChange {
  if (Number.isNaN(quantity) || quantity < 0)
    return {
      refusal: 'Quantity not changed, as it was no number of pieces. To add a product, type into the search',
    }
  if (!Number.isInteger(quantity))
    return {
      refusal: `Not changed: ${row?.name ?? 'it'} is sold in whole units. Price what you weigh or cut by 100 g or half a yard`,
    }
  if (quantity <= 0) return { cart: cart.filter(({ variant_id }) => variant_id !== variantId) }
  if (row && quantity > row.stock) return noMoreThan(row, row.stock)
  return {
    cart: cart.map((line) => {
      if (line.variant_id !== variantId) return line
      // A unit that was taken out again can be scanned again, or another in its place.
      const scannedBarcodes = line.scannedBarcodes?.slice(0, quantity)
      const before = isTyped && line.quantity > 1 ? line.quantity : undefined
      return { ...line, quantity, refused: undefined, before, ...(scannedBarcodes && { scannedBarcodes }) }
    }),
  }
}
