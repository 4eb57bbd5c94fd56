/**
 * What a cart should come to, worked out by hand: in whole cents, with whole numbers alone, and without any code of the
 * system under test. Rates are in thousandths.
 */

/** `amount` × `part` / `whole`, half a unit rounded up. */
export const share = (amount: number, part: number, whole: number): number =>
  whole === 0 ? 0 : Number((2n * BigInt(amount) * BigInt(part) + BigInt(whole)) / (2n * BigInt(whole)))

export const sum = (amounts: number[]): number => amounts.reduce((total, amount) => total + amount, 0)

export interface Size {
  productId: string
  variantId: string
  /** In thousandths: catalogue prices may be finer than cents. */
  price: number
  cost: number
}

export interface CartLine {
  size: Size
  quantity: number
}

export type Offer = { id: string; minimum: number } & (
  | { type: 'discount'; rate: number }
  | { type: 'fixed'; amount: number }
  | { type: 'bundle'; saving: number; products: string[] }
  | { type: 'bogo'; product: string; needed: number }
)

export interface Tax {
  rate: number
  isInside: boolean
  isPerLine: boolean
}

export const amountOf = ({ size, quantity }: CartLine) => share(size.price * quantity, 1, 10)

const unitsOf = (lines: CartLine[], product: string) =>
  sum(lines.filter(({ size }) => size.productId === product).map(({ quantity }) => quantity))

/** How many times the cart holds what the offer asks for. */
function timesComplete(offer: Offer, lines: CartLine[]): number {
  if (offer.type === 'bundle') return Math.min(...offer.products.map((product) => unitsOf(lines, product)))
  return offer.type === 'bogo' ? Math.floor(unitsOf(lines, offer.product) / offer.needed) : 1
}

export const isEarned = (offer: Offer, lines: CartLine[]): boolean =>
  offer.minimum <= sum(lines.map(amountOf)) && timesComplete(offer, lines) > 0

/** What an offer takes off while `left` is still to pay. */
export function cutOf(offer: Offer, lines: CartLine[], left: number): number {
  switch (offer.type) {
    case 'discount':
      return share(left, offer.rate, 1000)
    case 'fixed':
      return Math.min(left, offer.amount)
    case 'bundle':
      return Math.min(left, offer.saving * timesComplete(offer, lines))
    case 'bogo':
      return 0
  }
}

/** The tax on what is left of the lines' whole amount. */
export function taxOf(lines: CartLine[], left: number, { rate, isInside, isPerLine }: Tax): number {
  const whole = 1000 + (isInside ? rate : 0)
  if (!isPerLine) return share(left, rate, whole)
  const amounts = lines.map(amountOf)
  return sum(amounts.map((amount) => share(amount * left, rate, sum(amounts) * whole)))
}
