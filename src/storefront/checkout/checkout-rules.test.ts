/*
 * Pins down the checkout's rules on names, addresses, places and store notices, with plain objects
 * and real coordinates. The places below are shared by the tests, and what matters in them is
 * whether they have a city, how they were chosen and how far apart they are. Tables of cases run
 * one assertion per row.
 */
import { expect, test } from 'vitest'
import type { StoreQuote } from '../orders/checkout-types'
import {
  chooseName,
  cityOf,
  completeContact,
  contactAt,
  destination,
  knownContactAt,
  locationOf,
  storeNotices,
  typedContact,
} from './checkout-rules'

// "amina" is dropped because the email starts with "amina@", and the blank one because it trims to
// nothing. With no candidate left, the result is an empty string.
test('a name that is only the start of the email address is passed over', () => {
  expect(chooseName('amina@shop.test', ['amina', ' ', 'Amina Ali'])).toBe('Amina Ali')
  expect(chooseName('amina@shop.test', ['amina', undefined])).toBe('')
})

const contact = {
  fullName: 'A',
  email: '',
  phone: '',
  address: '1 Moi Ave',
  city: 'Nairobi',
  postalCode: '1',
  country: '',
}

/**
 * The city defaults to the name; a place without a known city has to pass an empty string.
 */
const at = (latitude: number, longitude: number, name: string, city = name) =>
  ({ latitude, longitude, source: 'manual', name, city }) as const
/**
 * The source matters: a city from the list gives way to another written city beyond 35 km, a found
 * place in some cases only beyond 100 km.
 */
const nairobi = { ...at(-1.29, 36.82, 'Nairobi'), source: 'city' } as const
const mombasa = at(-4.04, 39.67, 'Mombasa')
const rongai = at(-1.4, 36.75, 'Rongai')
const naivasha = at(-0.72, 36.43, 'Naivasha')
const malindi = at(-3.22, 40.12, 'Malindi')
/**
 * Without a city, places are compared by distance instead of by name.
 */
const here = at(-1.28, 36.81, 'your current location', '')

test('an order says which city was chosen, but not near which a found place is', () => {
  expect(locationOf(nairobi)).toEqual({ latitude: -1.29, longitude: 36.82, source: 'city', city: 'Nairobi' })
  expect(locationOf(rongai)).toEqual({ latitude: -1.4, longitude: 36.75, source: 'manual' })
})

test('an address is not taken along to another city', () => {
  const inWestlands = { ...contact, city: 'Westlands' }
  // toBe asks for the very same object, so a contact that is kept isn't copied.
  expect(contactAt(nairobi, here, contact)).toBe(contact)
  expect(contactAt(here, nairobi, contact)).toBe(contact)
  expect(contactAt(nairobi, nairobi, inWestlands)).toBe(inWestlands)
  const inNyali = { ...contact, city: 'Nyali, Mombasa' }
  expect(contactAt(mombasa, null, inNyali)).toBe(inNyali)
  // Only the address fields are emptied; the name stays.
  const unaddressed = { fullName: 'A', address: '', city: '', postalCode: '' }
  expect(contactAt(mombasa, nairobi, contact)).toMatchObject(unaddressed)
  expect(contactAt(here, mombasa, { ...contact, city: 'Mombasa' })).toMatchObject(unaddressed)
  // With no place before, the address passes the first check, but its Mombasa lies over 400 km
  // away and would move the order, so it is cleared.
  expect(contactAt(here, null, inNyali)).toMatchObject(unaddressed)
  // The street name is removed before cities are looked for, so this address doesn't name Mombasa.
  expect(contactAt(mombasa, null, { ...contact, city: 'Mombasa Road' })).toMatchObject(unaddressed)
})

test.each([
  [here, null, ''],
  [nairobi, here, ''],
  [undefined, nairobi, ''],
  [undefined, here, 'Mombasa'],
  [undefined, null, 'Mombasa'],
])('the address of an account in Mombasa, for an order to another place %#', (chosen, browsedFrom, city) => {
  // The account's own city serves as the place before. In the fourth row the browsed place has no
  // city, so it counts as no choice and the address stays.
  expect(knownContactAt(chosen, browsedFrom, { ...contact, city: 'Mombasa' }).city).toBe(city)
})

test('what a guest typed is completed by the account, but addresses are not mixed', () => {
  const known = { ...contact, fullName: 'B', email: 'b@shop.test', address: '2 Oginga St', city: 'Kisumu' }
  // The typed street brings its own city and postal code along; only the empty email is filled in.
  expect(completeContact(contact, known)).toEqual({ ...contact, email: 'b@shop.test' })
  expect(completeContact({ ...contact, address: '' }, known)).toEqual({ ...known, fullName: 'A' })
})

test.each([
  ['phone', '0733999888', { address: '2 Oginga St', city: 'Kisumu' }],
  ['postalCode', '2', { address: '1 Moi Ave', city: 'Nairobi' }],
])('with another %s typed, an address that is corrected in the account meanwhile', (field, text, address) => {
  // A typed phone leaves the address to the account, so the corrected one is used. A typed postal
  // code keeps the street and city it was typed with.
  const typed = typedContact({ ...contact, [field]: text }, contact)
  const corrected = { ...contact, fullName: 'B', address: '2 Oginga St', city: 'Kisumu' }
  expect(completeContact(typed, corrected)).toMatchObject({ ...address, fullName: 'B', [field]: text })
})

test.each([
  [' nairobi', 'Nairobi'],
  ['Nairobi CBD', 'Nairobi'],
  ['Mombassa, Kenya', 'Mombasa'],
  ['Thika Road', undefined],
  ['Naivasha, Nakuru', undefined],
  ['Kitale', undefined],
  ['', undefined],
])('the city in the address "%s"', (written, name) => {
  // "Mombassa" matches once doubled letters are reduced to one. "Thika Road" fails as "road" isn't
  // among the words allowed after a city.
  expect(cityOf({ ...contact, city: written })?.name).toBe(name)
})

test.each([
  [null, 'Kisumu', 'Kisumu'],
  [null, 'Kitale', undefined],
  [nairobi, 'Ruaka', 'Nairobi'],
  [nairobi, 'mombasa ', 'Mombasa'],
  [here, 'Nairobi', 'your current location'],
  [here, 'Mombasa', 'Mombasa'],
  // A town beside the city, and another one.
  [rongai, 'Nairobi', 'Rongai'],
  [rongai, 'Thika', 'Thika'],
  [nairobi, 'Nyali, Mombasa', 'Mombasa'],
  [nairobi, 'Mombassa Island', 'Mombasa'],
  [here, 'Mombasa County', 'Mombasa'],
  [nairobi, 'Nairobi Road, Nakuru', 'Nakuru'],
  [nairobi, 'Mombasa Road, Nairobi', 'Nairobi'],
  [nairobi, 'Off Mombasa Rd', 'Nairobi'],
  [nairobi, 'Nairobi-Nakuru Highway', 'Nairobi'],
  [nairobi, 'Thika Super Highway', 'Nairobi'],
  [nairobi, 'Kisumu Ndogo, Kibera', 'Nairobi'],
  // A city that stands for its county, or for the coast.
  [naivasha, 'Naivasha, Nakuru', 'Naivasha'],
  [{ ...naivasha, name: 'your current location', city: '' }, 'Naivasha, Nakuru', 'your current location'],
  [malindi, 'Malindi, Mombasa', 'Malindi'],
])('where an order goes %#', (chosen, written, name) => {
  // Rongai stays although the address says Nairobi, as they are only some 14 km apart. In "Nairobi
  // Road, Nakuru" the street is cut out first, which leaves Nakuru, beyond the 35 km that a listed
  // city allows.
  expect(destination(chosen, { ...contact, city: written })?.name).toBe(name)
})

/**
 * Gives no notices by itself, since status and threshold are null. The time zone is far from UTC
 * on purpose of the opening time below: 23:30 UTC is 8:30 the next morning in Tokyo.
 */
const STORE: StoreQuote = {
  store_id: 's',
  store_name: 'Duka',
  lines: [],
  days_ahead: 0,
  timezone: 'Asia/Tokyo',
  status: null,
  threshold: null,
  delivery: null,
  subtotal: 300,
  delivery_fee: 0,
  shipped_by_marketplace: false,
  small_order_fee: 50,
  tax: 0,
  added_tax: 0,
  total: 350,
  refusal: null,
  refused: null,
  refused_items: [],
  takes_pickup: true,
  pickup: null,
}
const CLOSED = { is_open: false, is_online_enabled: true, can_accept_orders: true, next_open_time: null }
const UNDER = { valid: false, minimum_required: 1000, can_proceed_with_fee: true }

test.each([
  [{ status: CLOSED }, ['Store is closed. Order will be processed when store reopens']],
  [
    { status: { ...CLOSED, next_open_time: '2026-03-01T23:30:00Z' } },
    ['Store is closed. Order will be processed when store opens at Mar 2, 2026, 8:30 AM'],
  ],
  [
    { status: { ...CLOSED, is_online_enabled: false, can_accept_orders: false } },
    ['This store is temporarily unavailable', 'Store is closed and not accepting orders.'],
  ],
  [{ threshold: UNDER }, ['Small order fee: KES 50 will be added (under minimum of KES 1000)']],
  [
    { threshold: { ...UNDER, can_proceed_with_fee: false } },
    ["Minimum pickup order: KES 1000 (you're at KES 300)"],
  ],
])('the notices of a store %#', (state, texts) => {
  // Compares the whole list, so the order counts too: being offline comes before being closed.
  expect(storeNotices({ ...STORE, ...state }, 'pickup').map(({ text }) => text)).toEqual(texts)
})
