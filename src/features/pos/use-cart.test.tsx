// @vitest-environment happy-dom
import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { act } from 'react'
import { expect, test, vi } from 'vitest'
import type { TillProduct } from '@/services/products/till-products'
import { render } from '@/ui/testing/render'
import { useSaleMemory } from './cart-memory'
import { noteSoldCart } from './checkout/use-sale-completion'
import { useCart } from './use-cart'

/**
 * `vi.mock` is moved above the imports, so its factory could run before an ordinary constant has
 * its value. `vi.hoisted` moves this one up too.
 */
const stopPaymentWait = vi.hoisted(() => vi.fn(async () => undefined))
vi.mock('@/services/checkout/till-payments', () => ({ stopPaymentWait }))
vi.mock('@/foundation/auth/use-auth', () => ({ useAuth: () => ({ user: { id: 'kip' } }) }))
vi.mock('@/foundation/store/use-store', () => ({ useCurrentStore: () => ({ storeId: 'shop' }) }))

const mug = { id: 'mug', variant_id: 'mug', store_id: 'shop', name: 'Mug', price: 5, stock: 9 } as TillProduct
const cup: TillProduct = { ...mug, id: 'cup', variant_id: 'cup', name: 'Cup' }
const ignore = () => undefined

/**
 * `Till` sets both again on each render. Read them after `act`, since a saved copy would still
 * show the cart of an earlier render.
 */
let cart: ReturnType<typeof useCart> | undefined
let memory: ReturnType<typeof useSaleMemory> | undefined

function Till() {
  memory = useSaleMemory()
  cart = useCart({
    products: [mug, cup],
    isOpen: { current: true },
    onRefusal: ignore,
    onMiscount: ignore,
    onScanNeeded: ignore,
    onPutBack: ignore,
  })
  return null
}

test('a tab that was duplicated before the checkout knows when its cart was sold in the other', async () => {
  await render(
    <QueryClientProvider client={new QueryClient()}>
      <Till />
    </QueryClientProvider>,
  )
  const add = () => act(async () => void (await cart?.add(mug)))
  await add()
  // Each accepted change gives the cart a new key, so the next `add` makes this one outdated, as
  // in a tab that was copied before it.
  const copiedKey = memory?.recall().checkoutKey
  await add()
  expect(stopPaymentWait).not.toHaveBeenCalled()
  let checkoutKey = ''
  // Asking for the key keeps the present one and marks the cart as having been at the checkout.
  // Only after that mark does a change free its payments, which is why nothing was called before.
  await act(async () => {
    checkoutKey = cart?.checkoutKey() ?? ''
  })
  expect(checkoutKey).toBe(memory?.recall().checkoutKey)
  expect(checkoutKey).not.toBe(copiedKey)
  // Another line makes it another cart, which may use what was paid for the first.
  await add()
  // The payments module is loaded by a dynamic import, so the call can come after `add` has
  // finished.
  await vi.waitFor(() => expect(stopPaymentWait).toHaveBeenCalledWith('shop', checkoutKey, { leaves: true }))
  noteSoldCart(memory?.recall().checkoutKey ?? '')
  expect(memory?.recall().cart).toEqual([])
  // It is open, and the next customer's goods are scanned there.
  const key = Object.keys(localStorage).find((name) => name.endsWith('sold_carts'))
  // Browsers send `storage` to the other tabs only, so the test sends it itself. The hook then
  // reads the emptied sale; otherwise the three mugs would still be there, and the next would be
  // the fourth.
  await act(async () => void window.dispatchEvent(new StorageEvent('storage', { key })))
  await add()
  expect(cart?.cart).toMatchObject([{ variant_id: 'mug', quantity: 1 }])
})

const client = new QueryClient()
/** Another key is another visit. */
const open = (key: string) =>
  render(
    <QueryClientProvider key={key} client={client}>
      <Till />
    </QueryClientProvider>,
  )

test('the till knows which line changed last when it comes back from the checkout', async () => {
  await open('before')
  // The stored sale outlives a remount, so what an earlier test left behind would be counted as
  // well.
  await act(async () => cart?.clear())
  for (const row of [mug, cup, mug]) await act(async () => void (await cart?.add(row)))
  await open('after')
  // The mug keeps its first place with 2 although it changed last, so the order of the lines can't
  // tell which was latest.
  expect(cart).toMatchObject({ cart: [{ quantity: 2 }, { quantity: 1 }], latest: 'mug' })
})

test('a line says which quantity was refused until another one is accepted', async () => {
  const type = (quantity: number) => act(async () => cart?.setQuantity('mug', quantity))
  await open('before')
  await act(async () => cart?.clear())
  await act(async () => void (await cart?.add(mug)))
  // Only 9 are in stock, so 30 is refused: the quantity stays 1 and the refusal is written on the
  // line. It has to survive the cup's `add` and the remount.
  await type(30)
  await act(async () => void (await cart?.add(cup)))
  await open('after')
  expect(cart?.cart).toMatchObject([{ quantity: 1, refused: '30 wanted' }, { name: 'Cup' }])
  // A fraction gets its own text, which replaces the one from before.
  await type(0.75)
  expect(cart?.cart).toMatchObject([{ quantity: 1, refused: 'Whole units only' }, { name: 'Cup' }])
  await type(9)
  expect(cart?.cart[0]).toMatchObject({ quantity: 9, refused: undefined })
})

test('a line says how many there were when another quantity is typed, until it changes again', async () => {
  // Quantity, whether it was typed, and the `before` expected then. The steps share one cart, so
  // their order matters: 8 after 9 gives 9, and 9 after 8 gives 8. The last change isn't typed and
  // clears it.
  const steps = [
    [9, true, undefined],
    [8, true, 9],
    [9, true, 8],
    [8, false, undefined],
  ] as const
  await open('before')
  await act(async () => cart?.clear())
  await act(async () => void (await cart?.add(mug)))
  for (const [quantity, isTyped, before] of steps) {
    await act(async () => cart?.setQuantity('mug', quantity, isTyped))
    expect(cart?.cart).toMatchObject([{ quantity, before }])
  }
})
