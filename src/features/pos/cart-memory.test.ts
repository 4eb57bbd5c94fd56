/*
 * Runs useSaleMemory against Map-backed storages and a signed-in user whose id a test can change.
 * Each test drives keep and recall in the order a cashier would, since what a sale still remembers
 * depends on the sequence of carts, not just on the last one. The sold-cart list goes through
 * localStorage and the open sale through sessionStorage, so both are replaced before every test.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { CartItem } from '@/services/checkout/cart'
import { isSoldCart, useSaleMemory } from './cart-memory'
import { noteSoldCart } from './checkout/use-sale-completion'
import { paidEarlier } from './checkout/use-till-payments'

/**
 * Hoisted because vi.mock factories run before the module's own constants exist. The object is
 * shared, so assigning user.id switches the seller for later calls.
 */
const user = vi.hoisted(() => ({ id: 'kip' }))
vi.mock('@/foundation/auth/use-auth', () => ({ useAuth: () => ({ user }) }))
vi.mock('@/foundation/store/use-store', () => ({ useCurrentStore: () => ({ storeId: 'shop' }) }))

function openStorage() {
  const entries = new Map<string, string>()
  return {
    getItem: (key: string) => entries.get(key) ?? null,
    setItem: (key: string, value: string) => void entries.set(key, value),
    removeItem: (key: string) => void entries.delete(key),
  }
}

beforeEach(() => {
  vi.stubGlobal('localStorage', openStorage())
  vi.stubGlobal('sessionStorage', openStorage())
})

test('a cart that was sold in the tab it was copied from is empty', () => {
  const memory = useSaleMemory()
  const cart = [{ id: 'mug', quantity: 1 } as CartItem]
  memory.keep({ cart, checkoutKey: 'first' })
  // Selling under an unrelated key must leave this cart alone; the matching key then empties it on
  // the next recall.
  noteSoldCart('another')
  expect(memory.recall()).toMatchObject({ cart, checkoutKey: 'first' })
  noteSoldCart('first')
  expect(isSoldCart('another')).toBe(true)
  expect(memory.recall().cart).toEqual([])
  memory.keep({ cart, checkoutKey: 'second' })
  expect(memory.recall()).toMatchObject({ cart, checkoutKey: 'second' })
})

/** "sugar 1 kg" is a size of "sugar". */
const cart = (...variantIds: string[]) =>
  variantIds.map((variant_id) => ({ variant_id, product_id: variant_id.split(' ')[0] }) as CartItem)

test('a payment follows its customer’s cart, and not the next one’s', () => {
  const received = { ids: ['paid'], variantIds: ['oil', 'sugar'] }
  expect(paidEarlier({ cart: cart('sugar', 'soap'), received })).toEqual(['paid'])
  expect(paidEarlier({ cart: cart('soap'), received })).toEqual([])
})

test('customer and gift card follow their cart, and not the next one’s, which may never have been empty', () => {
  const memory = useSaleMemory()
  memory.keep({ cart: cart('oil', 'sugar') })
  memory.keep({ giftCard: null })
  memory.keep({ customerId: 'nia' })
  memory.keep({ cart: cart('sugar', 'soap') })
  // chosenFor is still oil and sugar here. The 1 kg size has product_id "sugar", so the customer
  // survives the next step, which drops the plain sugar.
  memory.keep({ cart: cart('sugar', 'soap', 'sugar 1 kg') })
  memory.keep({ cart: cart('soap', 'sugar 1 kg') })
  expect(memory.recall()).toMatchObject({ customerId: 'nia', giftCard: null })
  // The cashier has seen her name beside the soap.
  memory.keep({ wasAtCheckout: true })
  // An undefined wasAtCheckout doesn't count as seeing the customer, so chosenFor stays soap and
  // sugar from the step before.
  memory.keep({ cart: cart('soap'), wasAtCheckout: undefined })
  memory.keep({ cart: cart('soap', 'tea') })
  expect(memory.recall()).toMatchObject({ customerId: 'nia', giftCard: null })
  memory.keep({ cart: cart('tea') })
  // The first customer's soap is the next one's now.
  memory.keep({ cart: cart('tea', 'soap') })
  // Tea alone shared no product with chosenFor, which cleared customer and card for good; soap
  // coming back can't restore them.
  expect(memory.recall()).toEqual({ cart: cart('tea', 'soap'), sellerId: 'kip' })
})

test('whoever takes over a till gets the goods, without the customer and card that they weren’t told of', () => {
  useSaleMemory().keep({ cart: cart('oil') })
  useSaleMemory().keep({ customerId: 'nia' })
  // recall filters the customer out without writing, so the stored sale still has her when the
  // first seller returns.
  user.id = 'mo'
  expect(useSaleMemory().recall()).toEqual({ cart: cart('oil'), sellerId: 'kip' })
  user.id = 'kip'
  expect(useSaleMemory().recall()).toMatchObject({ customerId: 'nia' })
})
