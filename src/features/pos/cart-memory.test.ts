import { beforeEach, expect, test, vi } from 'vitest'
import type { CartItem } from '@/services/checkout/cart'
import { isSoldCart, noteSoldCart, paidEarlier, useSaleMemory } from './cart-memory'

vi.mock('@/foundation/auth/use-auth', () => ({ useAuth: () => ({ user: { id: 'kip' } }) }))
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
  noteSoldCart('another')
  expect(memory.recall()).toEqual({ cart, checkoutKey: 'first' })
  noteSoldCart('first')
  expect(isSoldCart('another')).toBe(true)
  expect(memory.recall().cart).toEqual([])
  memory.keep({ cart, checkoutKey: 'second' })
  expect(memory.recall()).toMatchObject({ cart, checkoutKey: 'second' })
})

test('a payment follows its customer’s cart, and not the next one’s', () => {
  const cart = (...variantIds: string[]) => variantIds.map((variant_id) => ({ variant_id }) as CartItem)
  const received = { ids: ['paid'], variantIds: ['oil', 'sugar'] }
  expect(paidEarlier({ cart: cart('sugar', 'soap'), received })).toEqual(['paid'])
  expect(paidEarlier({ cart: cart('soap'), received })).toEqual([])
})
