import { SELLER_COLOURS } from './marketplace-content'

const SPLIT_CART_LINES = [
  { seller: 'Nori', item: 'Ceramic mug pair', colour: SELLER_COLOURS.Nori, cents: 5800 },
  { seller: 'Atlas Supply', item: 'Cotton overshirt', colour: SELLER_COLOURS.Atlas, cents: 8400 },
  { seller: 'Field & Co', item: 'Desk lamp', colour: SELLER_COLOURS.Field, cents: 12600 },
]

export const SPLIT_CART_TOTAL_CENTS = SPLIT_CART_LINES.reduce((sum, line) => sum + line.cents, 0)

/** Divides the sample cart at a rate in basis points; fractions of a cent go to the seller. */
export function splitCart(rate: number) {
  const lines = SPLIT_CART_LINES.map((line) => ({
    ...line,
    payout: line.cents - Math.floor((line.cents * rate) / 10_000),
  }))
  return { lines, commission: SPLIT_CART_TOTAL_CENTS - lines.reduce((sum, line) => sum + line.payout, 0) }
}
