import type { Row } from '@/foundation/backend/records'

/** A cart line as the backend's rules for promotions read it. */
export type PromotionCartLine = {
  product_id: string
  quantity: number
  price: number
}

interface CartLine {
  id: string
  quantity?: number | null
  price?: number | null
}

export function toPromotionCart(cart: CartLine[]): PromotionCartLine[] {
  return cart.map((line) => ({
    product_id: line.id,
    quantity: Number(line.quantity) || 0,
    price: Number(line.price) || 0,
  }))
}

/** A promotion's figure with its sign, also where a bare number was entered. */
export function promotionFigure(
  { type, value }: Pick<Row<'promotions'>, 'type' | 'value'>,
  formatPrice: (amount: number) => string,
): string {
  const figure = value?.trim() ?? ''
  if (!/^[\d,]+(\.\d+)?$/.test(figure)) return figure
  if (type === 'fixed') return formatPrice(Number(figure.replaceAll(',', '')))
  return type === 'discount' || type === 'percentage' ? `${figure}%` : figure
}

/** Whether the cart holds all that a "buy one, get one" asks for, counting a product's variants together. */
export function meetsBogoCondition(
  cart: Pick<CartLine, 'id' | 'quantity'>[],
  promotion: Pick<Row<'promotions'>, 'type' | 'bogo_required_products'>,
): boolean {
  if (promotion.type !== 'bogo' || !promotion.bogo_required_products) return false
  return promotion.bogo_required_products.every(({ productId, quantity }) => {
    const lines = cart.filter(({ id }) => id === productId)
    return lines.length > 0 && lines.reduce((units, line) => units + (line.quantity ?? 0), 0) >= quantity
  })
}
