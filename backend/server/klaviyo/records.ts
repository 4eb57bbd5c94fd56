import { type CountryCode, parsePhoneNumberFromString } from 'libphonenumber-js'
import { isEmailAddress } from '../../../src/foundation/text/email.ts'
import type { Connection } from '../oauth/connection.ts'

/** The record behind each type of event, and the metric that it counts under. A customer is only a profile. */
export const EVENT_TYPES = {
  'customer.created': { kind: 'customer', metric: '' },
  'customer.updated': { kind: 'customer', metric: '' },
  'order.placed': { kind: 'order', metric: 'Placed Order' },
  'order.paid': { kind: 'order', metric: 'Paid Order' },
  'order.fulfilled': { kind: 'order', metric: 'Fulfilled Order' },
  'order.cancelled': { kind: 'order', metric: 'Cancelled Order' },
  'order.refunded': { kind: 'refund', metric: 'Refunded Order' },
  'pos.sale': { kind: 'sale', metric: 'In-Store Sale' },
  'checkout.abandoned': { kind: 'checkout', metric: 'Abandoned Checkout' },
  'cart.abandoned': { kind: 'cart', metric: 'Abandoned Cart' },
  'wishlist.added': { kind: 'wish', metric: 'Added to Wishlist' },
}

export type EventType = keyof typeof EVENT_TYPES

export interface KlaviyoRecord {
  id: string
  /** What its events go by at Klaviyo. */
  event_id: string
  time: string
  name: string | null
  email: string | null
  phone: string | null
  /** The store's, for those who came to it in person: an online shopper's local number may be of anywhere. */
  country: CountryCode | null
  value: number | null
  currency: string
  properties: object
}

/** The currency of the store `$1`. */
export const STORE_CURRENCY = `coalesce(
  (select currency_code from store_currencies where store_id = $1 and is_default limit 1),
  (select currency from stores where id = $1), 'USD')`

export const STORE_COUNTRY = '(select app.country_code(country) from stores where id = $1)'

/** Such a customer's record holds the number from the checkout. */
export const hasOrderedOnline = (customerId: string) =>
  `exists (select from online_orders o where o.customer_id = ${customerId})`

/** A sale's customer, or the record itself. */
const CUSTOMER_ID = 'coalesce((select s.customer_id from sales s where s.id = r.id), r.id)'

/** Klaviyo knows the first refund of an order by the order's id: it was told of no others once. */
const EVENT_ID = `coalesce((select f.online_order_id from refunds f where f.id = r.id and not exists (
  select from refunds e where e.online_order_id = f.online_order_id and (e.created_at, e.id) < (f.created_at, f.id))), r.id)`

export function readRecords({ backend, storeId }: Connection, type: EventType, ids: string[]) {
  return backend.database.query<KlaviyoRecord>(
    `select id, ${EVENT_ID} as event_id, to_json(created_at) as time, name, email, phone, value::float8, properties, ${STORE_CURRENCY} as currency,
       case when kind in ('customer', 'sale') and not ${hasOrderedOnline(CUSTOMER_ID)} then ${STORE_COUNTRY} end as country
     from app.klaviyo_records r where store_id = $1 and kind = $2 and id = any ($3::text::uuid[])`,
    [storeId, EVENT_TYPES[type].kind, `{${ids.join()}}`],
  )
}

/**
 * Klaviyo takes phone numbers only with their country code. One with a digit too few or too many would have it refuse the
 * whole profile or event.
 */
export function phoneNumberOf(phone: string | null, country: CountryCode | null): string | undefined {
  const number = parsePhoneNumberFromString(phone ?? '', country ?? undefined)
  return number?.isValid() ? number.number : undefined
}

function identityOf({ name, email, phone, country }: KlaviyoRecord) {
  const [first, ...otherNames] = name?.trim().split(/\s+/) ?? []
  return {
    email: email && isEmailAddress(email.trim()) ? email.trim() : undefined,
    phone_number: phoneNumberOf(phone, country),
    first_name: first,
    last_name: otherNames.join(' ') || undefined,
  }
}

export function isIdentified(record: KlaviyoRecord): boolean {
  const { email, phone_number } = identityOf(record)
  return Boolean(email ?? phone_number)
}

export const profileOf = (record: KlaviyoRecord, properties?: object) => ({
  type: 'profile' as const,
  attributes: { ...identityOf(record), properties },
})

/** Klaviyo keeps one event for each `unique_id`, so neither a retry nor a backfill counts anything twice. */
export const eventOf = (type: EventType, record: KlaviyoRecord, time = record.time) => ({
  metric: { data: { type: 'metric' as const, attributes: { name: EVENT_TYPES[type].metric } } },
  unique_id: `${type}:${record.event_id}`,
  time,
  properties: record.properties,
  ...(record.value !== null && { value: record.value, value_currency: record.currency }),
})
