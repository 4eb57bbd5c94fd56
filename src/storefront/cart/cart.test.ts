/*
 * Runs the cart service and the guest cart against a test backend with a real database. Each test
 * gets its own shop, shopper and local storage, while the backend is shared by all of them. Stock,
 * prices and payments are set directly in the database where a test needs something to happen
 * behind the cart's back. In the listed products the small variant costs 100 and the large one
 * 150, with 5 of each in stock.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { actAs, dropNextResponse, openTestApp } from '../../../backend/testing/app-client.ts'
import type { TestBackend } from '../../../backend/testing/backend.ts'
import {
  addShopper,
  listProduct,
  openSellingShop,
  stubLocalStorage,
} from '../../../backend/testing/shoppers.ts'
import { takeToasts } from '../../ui/toast'

let backend: TestBackend
/**
 * `typeof import` gives the type without loading the module. The modules themselves are imported
 * in `beforeAll`, after the test app has been opened.
 */
let service: typeof import('./cart-service').marketplaceCartService
let guest: typeof import('./guest-cart')
let storeId: string

beforeAll(async () => {
  backend = await openTestApp()
  service = (await import('./cart-service')).marketplaceCartService
  guest = await import('./guest-cart')
  vi.spyOn(console, 'error').mockImplementation(() => undefined)
})
afterAll(() => backend.close())

// The database isn't emptied between tests, so each must look only at the shop and shopper made
// here. `actAs` decides whose cart the service calls reach, and stays in force until the next
// `actAs`.
beforeEach(async () => {
  stubLocalStorage()
  storeId = (await openSellingShop(backend)).id
  actAs(backend, (await addShopper(backend)).token)
})

const setStock = (variantId: string, stock: number) =>
  backend.database.query('update inventory_tracking set stock = $2 where variant_id = $1', [variantId, stock])
const takeOffline = (productId: string) =>
  backend.database.query('update products set is_online_enabled = false where id = $1', [productId])
/**
 * Reduces a cart or a store group to variant, quantity and line total, leaving out ids that differ
 * from run to run.
 */
const linesOf = (cart: { items: { variant_id: string; quantity: number; total_price: number }[] }) =>
  cart.items.map((line) => [line.variant_id, line.quantity, line.total_price])

test('lines carry the variant, are grouped by store, and are held to the stock', async () => {
  const { small, large } = await listProduct(backend, storeId, 'Mug')
  const other = await listProduct(backend, (await openSellingShop(backend)).id, 'Tray')
  const productId = small.product_id
  // No variant is given, so the default one is added, which is the small one here.
  await service.addToCart({ productId, quantity: 4 })
  await service.addToCart({ productId: other.small.product_id, quantity: 1 })
  const cart = await service.addToCart({ productId, variantId: large.variant_id, quantity: 2 })

  expect(cart.grouped_by_store.map(linesOf)).toEqual([
    [
      [small.variant_id, 4, 400],
      [large.variant_id, 2, 300],
    ],
    [[other.small.variant_id, 1, 100]],
  ])
  // The quantities are 4 + 2 + 1 and the line totals 400 + 300 + 100. Two stores at 200 each make
  // the shipping.
  expect(cart).toMatchObject({ total_items: 7, subtotal: 800, estimated_shipping: 400, grand_total: 1200 })

  const lineId = cart.items[0]?.id ?? ''
  // With 4 in the cart, 2 more would make 6 of the 5 in stock. The add is refused as a whole and
  // not cut to 1.
  await expect(service.addToCart({ productId, quantity: 2 })).rejects.toThrow('Cannot add more. Only 5 items')
  await expect(service.updateQuantity(lineId, 6)).rejects.toThrow('Only 5 items available')
  await expect(service.addToCart({ productId, quantity: -1 })).rejects.toThrow('cannot be added')
  // The variant exists, but belongs to another product.
  await expect(
    service.addToCart({ productId, variantId: other.small.variant_id, quantity: 1 }),
  ).rejects.toThrow('Product not found')
  // Takes out the line of 4, leaving 2 + 1. The line is then gone, so the next call can't bring it
  // back by its old id.
  expect((await service.updateQuantity(lineId, 0)).total_items).toBe(3)
  await expect(service.updateQuantity(lineId, 2)).rejects.toThrow('ordered on another device')
  expect(linesOf(await service.clearStoreItems(storeId))).toEqual([[other.small.variant_id, 1, 100]])
})

test('what was paid for leaves the cart, and what was added meanwhile stays', async () => {
  const { small, large } = await listProduct(backend, storeId, 'Mug')
  const tray = (await listProduct(backend, storeId, 'Tray')).small
  const add = (item: typeof small, quantity: number) =>
    service.addToCart({ productId: item.product_id, variantId: item.variant_id, quantity })
  await add(small, 1)
  // This is the cart as it was paid for: 1 small and 2 large. What is added below comes after it.
  const paidCart = await add(large, 2)
  await add(large, 1)
  await add(tray, 1)
  // Of 3 large ones 2 were paid for, so 1 stays; the small one goes and the tray was never part of
  // it. Both sides are sorted because the order of the lines doesn't matter here.
  expect(linesOf(await service.takeBought(paidCart)).sort()).toEqual(
    [
      [large.variant_id, 1, 150],
      [tray.variant_id, 1, 100],
    ].sort(),
  )

  // The same steps in the guest cart must come to the same result. Here the order is checked as
  // well, since an entry keeps its place when its quantity changes.
  guest.addToGuestCart(small, 1)
  const paidByGuest = guest.addToGuestCart(large, 2)
  guest.addToGuestCart(large, 1)
  guest.addToGuestCart(tray, 1)
  expect(linesOf(guest.takeBoughtByGuest(paidByGuest))).toEqual([
    [large.variant_id, 1, 150],
    [tray.variant_id, 1, 100],
  ])
})

test('an add that is tried again after its answer was lost adds once, and never less than was asked for', async () => {
  const { small } = await listProduct(backend, storeId, 'Mug')
  const addition = { productId: small.product_id, quantity: 3, key: 'press' }
  dropNextResponse('add_to_cart')
  await expect(service.addToCart(addition)).rejects.toThrow()
  // The total is 3 and not 6, so the lost try and this one counted as a single add.
  expect((await service.addToCart(addition)).total_items).toBe(3)
  // A new key makes it a new add: 3 + 3 is over the stock of 5 and is refused, not taken for a
  // repeat.
  await expect(service.addToCart({ ...addition, key: 'next press' })).rejects.toThrow('Only 5 items')
})

test('a read follows the stock, the catalogue and the pricing rules', async () => {
  const { small, large } = await listProduct(backend, storeId, 'Mug')
  const tray = (await listProduct(backend, storeId, 'Tray')).small
  // Fills the cart up to the stock, so that each of the changes below affects a different line.
  for (const item of [small, large, tray])
    await service.addToCart({ productId: item.product_id, variantId: item.variant_id, quantity: 5 })
  await setStock(small.variant_id, 3)
  await setStock(large.variant_id, 0)
  await takeOffline(tray.product_id)
  await backend.database.query(
    `insert into pricing_rules (store_id, name, rule_type, discount_value, applies_to, is_active)
     values ($1, 'Sale', 'percentage', 10, 'all', true)`,
    [storeId],
  )

  // Empties the list of toasts, so that only those of the reads below are compared.
  takeToasts()
  // The small line falls to 3 at 90 each. The large one is out of stock but keeps its 5 at 135
  // each, and the tray is gone because it went offline. The second read must give the same lines
  // without new toasts.
  for (const _ of [1, 2])
    expect(linesOf(await service.getCart())).toEqual([
      [small.variant_id, 3, 270],
      [large.variant_id, 5, 675],
    ])
  // The shopper is told once.
  expect(takeToasts().map(({ title }) => title)).toEqual([
    'Only 3 of Mug left',
    'Tray was taken out of your bag',
  ])
  // The large line's price has changed too, but a line that is out of stock gets only its error
  // and no warnings.
  expect(await service.validateCart()).toMatchObject({
    valid: false,
    errors: [{ error: 'Product is out of stock' }],
    warnings: [{ warning: 'Price changed from 100 to 90' }],
  })
})

test("nobody reads or changes another shopper's cart", async () => {
  const { small } = await listProduct(backend, storeId, 'Mug')
  const lineId = (await service.addToCart({ productId: small.product_id, quantity: 1 })).items[0]?.id ?? ''

  // From here on the calls come from a second shopper, who knows the first one's line id.
  actAs(backend, (await addShopper(backend)).token)
  await expect(service.updateQuantity(lineId, 2)).rejects.toThrow('Unauthorized')
  // Removing doesn't reject, so the empty result only shows the second shopper's own cart. The
  // query below proves that the first one's line is untouched.
  expect((await service.removeFromCart(lineId)).items).toEqual([])
  await service.clearCart()
  expect(await backend.database.query('select quantity from shopping_carts where id = $1', [lineId])).toEqual(
    [{ quantity: 1 }],
  )
})

test("a guest's cart is repriced on load, and tells what is no longer for sale", async () => {
  const { small, large } = await listProduct(backend, storeId, 'Mug')
  const tray = (await listProduct(backend, storeId, 'Tray')).small
  actAs(backend, backend.keys.anon)
  // Four adds make three entries, because the second small one raises the first to 2.
  for (const item of [small, large, small, tray]) guest.addToGuestCart(item, 1)
  await takeOffline(tray.product_id)
  await backend.database.query('update product_variants set price = 80 where id = $1', [small.variant_id])

  takeToasts()
  const cart = await guest.loadGuestCart()
  expect(takeToasts()).toMatchObject([{ title: 'Tray was taken out of your bag' }])
  expect(linesOf(cart)).toEqual([
    [small.variant_id, 2, 160],
    [large.variant_id, 1, 150],
  ])
  // 2 × 80 + 150: a guest's total contains no shipping estimate.
  expect(cart.grand_total).toBe(310)
})

test("moving a guest's cart takes as much as is in stock", async () => {
  const { small, large } = await listProduct(backend, storeId, 'Mug')
  await service.addToCart({ productId: small.product_id, quantity: 4 })
  guest.addToGuestCart(small, 3)
  guest.addToGuestCart(large, 7)

  // 4 + 3 small ones are cut to 5, and so are the 7 large ones. Neither counts as dropped, as
  // something of each was taken.
  expect(await service.mergeCart()).toEqual([])
  expect(linesOf(await service.getCart())).toEqual([
    [small.variant_id, 5, 500],
    [large.variant_id, 5, 750],
  ])
})

test("moving a guest's cart drops what is out of stock, keeps what failed otherwise, and adds once", async () => {
  const { small, large } = await listProduct(backend, storeId, 'Mug')
  await service.addToCart({ productId: small.product_id, quantity: 1 })
  guest.addToGuestCart(small, 2)
  guest.addToGuestCart(large, 1)
  await setStock(large.variant_id, 0)

  // Only the next answer is lost, which is that for the small variant, as it was added first. The
  // large one gets its answer and is dropped for lack of stock.
  dropNextResponse('add_to_cart')
  expect(await service.mergeCart()).toEqual([{ productName: 'Mug', reason: 'Product is out of stock' }])
  expect(guest.readGuestCart()).toMatchObject([{ variantId: small.variant_id }])

  // Both moves find the same entry and send the same key, so the account's 1 grows by 2 just once.
  await Promise.all([service.mergeCart(), service.mergeCart()])
  expect(guest.readGuestCart()).toEqual([])
  expect(linesOf(await service.getCart())).toEqual([[small.variant_id, 3, 300]])
})

test('a guest who has paid for the last one without hearing of it, and signs in, is not told that it is out of stock', async () => {
  const { checkoutKey } = await import('../checkout/checkout-key')
  const { small } = await listProduct(backend, storeId, 'Mug')
  guest.addToGuestCart(small, 5)
  const request = {
    items: [{ variant_id: small.variant_id, quantity: 5 }],
    contact: { fullName: 'Wanjiru', email: 'wanjiru@buyer.test' },
    fulfillment_method: 'pickup',
    payment_method: 'card',
  }
  // Orders all 5 in the database under the browser's own checkout key, by which `mergeCart` later
  // finds the order. The guest cart isn't told, so it still lists what was bought.
  await backend.database.query('select app.place_checkout($1::text::uuid, $2::text::jsonb, null, $1)', [
    checkoutKey(),
    JSON.stringify(request),
  ])
  await backend.database.query(`select app.apply_checkout_payment($1, 50000, 'KES')`, [checkoutKey()])
  // The entry is still dropped, as nothing is left to move, but the reason given is the payment
  // and not the stock.
  expect(await service.mergeCart()).toEqual([
    { productName: 'Mug', reason: expect.stringContaining('payment for it went through') },
  ])
})
