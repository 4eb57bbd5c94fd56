import { roundToCents } from '@/foundation/money/money'
import type { CollectionItem } from '@/services/receivables/receivables-service'

type Text = string | null | undefined

export type DocumentLineItem = Pick<
  CollectionItem,
  'description' | 'sku' | 'quantity' | 'unit_price' | 'line_total' | 'image_url'
>

export interface StoreDetails {
  name?: Text
  address?: Text
  city?: Text
  country?: Text
  phone?: Text
  email?: Text
  website?: Text
  logo?: Text
}

export interface CustomerDetails {
  name?: Text
  email?: Text
  phone?: Text
  address?: Text
}

/** The tax is what the amount holds beyond its lines; a plain amount due has none. */
export function splitTax(amount: number, items: readonly Pick<DocumentLineItem, 'line_total'>[]) {
  const subtotal = items.reduce((sum, item) => sum + (item.line_total ?? 0), 0)
  return { subtotal, tax: items.length > 0 ? roundToCents(amount - subtotal) : 0 }
}

export const labelled = (label: string, value: Text) => (value ? `${label}: ${value}` : '')

/** The lines under the store's name. */
export const storeLines = ({ address, city, country, phone, email }: StoreDetails): string[] =>
  [
    address ?? '',
    [city, country].filter(Boolean).join(', '),
    labelled('Tel', phone),
    labelled('Email', email),
  ].filter(Boolean)
