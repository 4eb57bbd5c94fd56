import { formatStoreDateTime } from '@/foundation/locale/dates'
import { roundToCents } from '@/foundation/money/money'
import { calculateDistance } from '@/services/online-store/coordinates'
import { editedFields } from '@/shared/forms/edited-fields'
import type { ShoppingCartLine } from '../cart/cart-summary'
import { CITIES } from '../location/cities'
import type {
  CheckoutContact,
  CheckoutLocation,
  CheckoutQuote,
  ConfirmedCheckout,
  FulfillmentMethod,
  MultiStoreOrderRequest,
  StoreQuote,
} from '../orders/checkout-types'

export const PAYMENT_LABELS = { mpesa: 'M-Pesa Mobile Money', card: 'Credit / Debit Card' }

/** A point with what the shopper calls it. Only the point is sent, and the name of a city. */
export interface DeliveryPlace extends CheckoutLocation {
  name: string
  /** Empty where it isn't known. */
  city: string
}

/** A city stands for a place in it, until the shopper names one. */
export const placeInCity = ({ name, position }: (typeof CITIES)[number]): DeliveryPlace => ({
  ...position,
  source: 'city',
  name,
  city: name,
})

export const locationOf = ({ latitude, longitude, source, city }: DeliveryPlace): CheckoutLocation => ({
  latitude,
  longitude,
  source,
  ...(source === 'city' && { city }),
})

/** Without doubled letters, since "Mombassa" is a usual slip. */
const plain = (name = '') => name.toLowerCase().replace(/(.)\1+/g, '$1')

/**
 * Where an address is, if its city is one of those to choose from, also as "Mombasa, Kenya", "Nairobi CBD" or "Mombassa".
 * More words don't count: "Naivasha, Nakuru" is a town in the county of that name, an hour from the city.
 */
export function cityOf(address: CheckoutContact | undefined): DeliveryPlace | null {
  const text = plain(address?.city)
  const city = CITIES.find(({ name }) =>
    new RegExp(`^\\W*${name}(\\W+(city|town|cbd|kenya|\\d+))*\\W*$`, 'i').test(text),
  )
  return city ? placeInCity(city) : null
}

const ANY_CITY = CITIES.map(({ name }) => name).join('|')
/**
 * Streets are named after the cities that they lead to, as "Mombasa Road" or "Nairobi-Nakuru Highway", and a part of Kibera
 * is "Kisumu Ndogo".
 */
const STREETS = new RegExp(
  `\\b((${ANY_CITY})[\\s–-]+)+(road|rd|stret|st|avenue|ave|(super\\s*)?highway|hwy|estate|ndogo)\\b`,
  'gi',
)

const townsIn = (address: CheckoutContact | undefined) => plain(address?.city).replace(STREETS, '')

const isNamedIn = (address: CheckoutContact | undefined, { city }: DeliveryPlace) =>
  city !== '' && townsIn(address).includes(plain(city))

/** Another city that an address names beside other words, as "Nyali, Mombasa" or "Mombasa Island". */
function otherCityIn(address: CheckoutContact | undefined, chosen: DeliveryPlace): DeliveryPlace | null {
  if (isNamedIn(address, chosen)) return null
  const text = townsIn(address)
  const city = CITIES.find(({ name }) => new RegExp(`\\b${name}\\b`, 'i').test(text))
  return city ? placeInCity(city) : null
}

/**
 * In metres. An address may name the city though it lies in a town beside it, so a place this near stays. Any two of the
 * cities are further apart.
 */
const BEYOND_A_CITY = 35_000
/** The same for a city that may stand for its county: Naivasha is 65 km from Nakuru. */
const BEYOND_A_COUNTY = 100_000

/**
 * Where the order goes, for which the delivery fee is asked: to the place that was chosen, or to the city in the address if
 * that is another one. A city was only chosen from a list, so it gives way sooner than a place that was found.
 */
export function destination(
  chosen: DeliveryPlace | null,
  address: CheckoutContact | undefined,
): DeliveryPlace | null {
  const city = cityOf(address)
  if (!chosen) return city
  const written = city ?? otherCityIn(address, chosen)
  const reach = city || chosen.source === 'city' ? BEYOND_A_CITY : BEYOND_A_COUNTY
  return written && calculateDistance(chosen, written) > reach ? written : chosen
}

/** The contact after another place was chosen than before: an address in another city is none there. */
export function contactAt(
  chosen: DeliveryPlace,
  before: DeliveryPlace | null,
  contact: CheckoutContact,
): CheckoutContact {
  const isThere = chosen.city
    ? before?.city.toLowerCase() === chosen.city.toLowerCase() || isNamedIn(contact, chosen)
    : !before || calculateDistance(chosen, before) <= BEYOND_A_CITY
  // An address that would move the order elsewhere again is none there either.
  const isKept = isThere && destination(chosen, contact) === chosen
  return isKept || !contact.city ? contact : { ...contact, address: '', city: '', postalCode: '' }
}

/** What the account knows, without an address in another city than the order's. Browsing from somewhere chooses none. */
export function knownContactAt(
  chosen: DeliveryPlace | undefined,
  browsedFrom: DeliveryPlace | null,
  known: CheckoutContact,
): CheckoutContact {
  const place = chosen ?? (browsedFrom?.city ? browsedFrom : null)
  return place ? contactAt(place, cityOf(known), known) : known
}

export interface CheckoutAnswers {
  method: FulfillmentMethod
  place?: DeliveryPlace
  time: string
  /** What was typed of it. */
  contact: CheckoutContact
}

export const NO_CONTACT: CheckoutContact = {
  fullName: '',
  email: '',
  phone: '',
  address: '',
  city: '',
  postalCode: '',
  country: 'Kenya',
}

/** Without what the account knows: that may be corrected there before the checkout is continued. */
export const typedContact = (contact: CheckoutContact, known: CheckoutContact): CheckoutContact => ({
  ...NO_CONTACT,
  ...editedFields(contact, known, ['address', 'city', 'postalCode']),
})

/** What was typed, completed by what the account knows. An address stays in one piece. */
export function completeContact(typed: CheckoutContact, known: CheckoutContact): CheckoutContact {
  const { address, city, postalCode } = typed.address ? typed : known
  return {
    fullName: typed.fullName || known.fullName,
    email: typed.email || known.email,
    phone: typed.phone || known.phone,
    address,
    city,
    postalCode,
    country: known.country,
  }
}

/** The cart's lines without which the store's refusal would fall away. */
export const refusedLines = (
  { store_id, refused, refused_items }: StoreQuote,
  lines: ShoppingCartLine[],
): ShoppingCartLine[] =>
  lines.filter((line) =>
    refused === 'items' ? refused_items.includes(line.variant_id) : line.store_id === store_id,
  )

type Figure = 'subtotal' | 'delivery_fee' | 'small_order_fee' | 'tax' | 'added_tax'

export const sumOfStores = ({ stores }: Pick<CheckoutQuote, 'stores'>, figure: Figure) =>
  roundToCents(stores.reduce((sum, store) => sum + store[figure], 0))

/** The first real name: a profile made without one holds the first half of the email address instead. */
export const chooseName = (email: string, candidates: unknown[]): string =>
  candidates
    .map((name) => (typeof name === 'string' ? name.trim() : ''))
    .find((name) => name && !email.startsWith(`${name}@`)) ?? ''

export function storeBadge(status: NonNullable<StoreQuote['status']>) {
  if (!status.is_online_enabled) return { label: 'Offline', tone: 'neutral' } as const
  if (status.is_open) return { label: 'Open', tone: 'success' } as const
  return { label: 'Closed', tone: status.can_accept_orders ? 'warning' : 'danger' } as const
}

interface StoreNotice {
  text: string
  tone: 'brand' | 'warning' | 'danger'
}

export function storeNotices({ status, threshold, ...store }: StoreQuote, method: string): StoreNotice[] {
  const notices: StoreNotice[] = []
  const opens = status?.next_open_time && formatStoreDateTime(status.next_open_time, store.timezone)
  if (status?.is_online_enabled === false) {
    notices.push({ tone: 'danger', text: 'This store is temporarily unavailable' })
  }
  if (status?.is_open === false) {
    notices.push(
      status.can_accept_orders
        ? {
            tone: 'warning',
            text: `Store is closed. Order will be processed when store ${opens ? `opens at ${opens}` : 'reopens'}`,
          }
        : {
            tone: 'danger',
            text: `Store is closed and not accepting orders.${opens ? ` Opens at ${opens}` : ''}`,
          },
    )
  }
  if (threshold?.valid === false) {
    const minimum = `KES ${threshold.minimum_required}`
    notices.push(
      threshold.can_proceed_with_fee
        ? {
            tone: 'brand',
            text: `Small order fee: KES ${store.small_order_fee} will be added (under minimum of ${minimum})`,
          }
        : { tone: 'danger', text: `Minimum ${method} order: ${minimum} (you're at KES ${store.subtotal})` },
    )
  }
  return notices
}

const numbersOf = (orders: ConfirmedCheckout['orders']) =>
  orders.map((order) => order.order_number).join(', ')

export const paymentSuccessText = (orders: ConfirmedCheckout['orders']) =>
  orders.length === 1
    ? `Payment successful! Order ${numbersOf(orders)} has been confirmed.`
    : `Payment successful! ${orders.length} orders have been confirmed: ${numbersOf(orders)}`

export const PAID_TWICE_TEXT = 'Your purchase was paid for already, so this second payment is being refunded.'

interface Purchase {
  order: MultiStoreOrderRequest
  quote: CheckoutQuote
  userId: string | null
  mpesaPhone: string
}

/** What the processor shows beside the payment; it takes texts only. */
export function paymentMetadata(
  { orders }: ConfirmedCheckout,
  { order, quote, userId, mpesaPhone }: Purchase,
) {
  return {
    product: 'marketplace-order',
    order_numbers: numbersOf(orders),
    customer_id: userId ?? 'guest',
    order_count: String(orders.length),
    payment_type: 'marketplace_checkout',
    store_count: String(quote.stores.length),
    shipping_cost: String(sumOfStores(quote, 'delivery_fee')),
    payment_method: order.payment_method,
    billing_address: JSON.stringify(order.contact),
    fulfillment_method: order.fulfillment_method,
    delivery_location: JSON.stringify(order.delivery_location, ['latitude', 'longitude', 'source']),
    order_notes: '',
    phone: order.payment_method === 'mpesa' ? mpesaPhone : order.contact.phone,
  }
}
