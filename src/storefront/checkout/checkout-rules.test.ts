import { expect, test } from 'vitest'
import type { StoreQuote } from '../orders/checkout-types'
import {
  chooseName,
  completeContact,
  contactIn,
  placeOfAddress,
  savedPlace,
  storeNotices,
} from './checkout-rules'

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

test('an address is not taken along to another city', () => {
  expect(contactIn('nairobi', contact)).toBe(contact)
  expect(contactIn('', contact)).toBe(contact)
  expect(contactIn('Thika', contact)).toMatchObject({
    fullName: 'A',
    address: '',
    city: 'Thika',
    postalCode: '',
  })
  expect(contactIn('Thika', { ...contact, city: '' })).toMatchObject({ address: '1 Moi Ave', city: 'Thika' })
})

test('what a guest typed is completed by the account, but addresses are not mixed', () => {
  const known = { ...contact, fullName: 'B', email: 'b@shop.test', address: '2 Oginga St', city: 'Kisumu' }
  expect(completeContact(contact, known)).toEqual({ ...contact, email: 'b@shop.test' })
  expect(completeContact({ ...contact, address: '' }, known)).toEqual({ ...known, fullName: 'A' })
})

test('a saved address says where to deliver if its city can be chosen', () => {
  expect(savedPlace({ ...contact, city: ' nairobi' })).toMatchObject({ name: 'Nairobi', source: 'city' })
  expect(savedPlace({ ...contact, city: 'Kitale' })).toBeNull()
  expect(savedPlace(undefined)).toBeNull()
})

test('another city in the address moves a chosen city, and a place that was found far from it', () => {
  const nairobi = savedPlace(contact)
  const toMombasa = { ...contact, city: 'mombasa ' }
  expect(placeOfAddress(nairobi, contact)).toBe(nairobi)
  expect(placeOfAddress(nairobi, { ...contact, city: 'Ruaka' })).toBe(nairobi)
  expect(placeOfAddress(nairobi, toMombasa)).toEqual(savedPlace(toMombasa))
  const rongai = {
    latitude: -1.3961,
    longitude: 36.7517,
    source: 'manual' as const,
    name: 'Rongai',
    city: 'Rongai',
  }
  expect(placeOfAddress(rongai, contact)).toBe(rongai)
  expect(placeOfAddress(rongai, toMombasa)).toEqual(savedPlace(toMombasa))
  expect(placeOfAddress(rongai, { ...contact, city: 'Thika' })).toMatchObject({ name: 'Thika' })
})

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
  expect(storeNotices({ ...STORE, ...state }, 'pickup').map(({ text }) => text)).toEqual(texts)
})
