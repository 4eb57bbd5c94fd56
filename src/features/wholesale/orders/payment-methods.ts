/*
 * Offers the payment methods to choose from and labels any stored method, listed or not.
 */
import { humanizeSnakeCase } from '@/foundation/text/words'

export const PAYMENT_METHODS = [
  { value: 'bank', label: 'Bank transfer' },
  { value: 'cash', label: 'Cash' },
]

export const methodLabel = (method: string) =>
  PAYMENT_METHODS.find(({ value }) => value === method)?.label ?? humanizeSnakeCase(method)
