/*
 * Describes the store, customer and line item data that the printed documents take, and formats
 * the store's contact lines.
 */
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

/**
 * Gives an empty string for a missing value, which lets `storeLines` filter it out: no phone means
 * no "Tel" line, rather than a bare label.
 */
export const labelled = (label: string, value: Text) => (value ? `${label}: ${value}` : '')

/** The lines under the store's name. */
export const storeLines = ({ address, city, country, phone, email }: StoreDetails): string[] =>
  [
    address ?? '',
    [city, country].filter(Boolean).join(', '),
    labelled('Tel', phone),
    labelled('Email', email),
  ].filter(Boolean)
