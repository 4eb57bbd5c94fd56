/*
 * Lists three condition values with their labels: new, refurbished and used.
 */
import type { Condition } from '@/services/products/product-records'

export const CONDITIONS: readonly { value: Condition; label: string }[] = [
  { value: 'new', label: 'New' },
  { value: 'refurbished', label: 'Refurbished' },
  { value: 'used', label: 'Used' },
]
