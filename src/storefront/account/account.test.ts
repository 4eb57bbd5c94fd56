/*
 * Tests a shopper's account against a test backend: profile, addresses, wishlist, orders and
 * reviews. One backend serves the whole file, so tests keep apart by signing up a new shopper, and
 * opening new shops, whenever they need them. Who is acting is shared state that the latest
 * sign-in replaces, which is why some tests keep a token to switch back with. Several checks write
 * straight to the database to reach a state the shopper could not set, such as a delivered order
 * or an approved review.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { newId } from '@/foundation/runtime/new-id'
import { actAs, dropNextResponse, openTestApp } from '../../../backend/testing/app-client.ts'
import type { TestBackend } from '../../../backend/testing/backend.ts'
import {
  addShopper,
  listProduct,
  openSellingShop,
  stubLocalStorage,
} from '../../../backend/testing/shoppers.ts'
import { deliveryAddressOf, orderStatusStyle, toShopOrderView } from './orders/shop-order-view'

let backend: TestBackend
/**
 * A type-only reference that is erased when compiled, so it does not load the service before the
 * backend is open.
 */
let service: typeof import('./shopper-profile-service').shopperProfileService

// The order matters: the app is opened first and the service imported afterwards, so the module is
// first loaded with the test app in place. A static import at the top would load it before this
// hook runs.
beforeAll(async () => {
  backend = await openTestApp()
  service = (await import('./shopper-profile-service')).shopperProfileService
  // Keeps errors that the tests provoke on purpose out of the output.
  vi.spyOn(console, 'error').mockImplementation(() => undefined)
})
afterAll(() => backend.close())

/**
 * Adds a new shopper and makes them the acting one for every later call, whoever was acting
 * before. The first profile request creates the profile, so callers receive one that already
 * exists. The token lets a test return to this shopper after another sign-in.
 */
async function signInAnew(metadata?: Record<string, unknown>) {
  const { token, email } = await addShopper(backend, metadata)
  actAs(backend, token)
  return { token, email, profile: await service.getOrCreateCustomerProfile() }
}

test('a user has one profile, made from the sign-up, and changes only its contact details', async () => {
  const { backendClient } = await import('@/foundation/backend/backend-client')
  const { email, profile: nameless } = await signInAnew()
  // With no name in the sign-up, the profile takes the part of the email before the @.
  expect(nameless).toMatchObject({ full_name: email.split('@')[0], phone: null, total_orders: 0 })

  const { profile } = await signInAnew({ full_name: 'Ada Otieno', phone: '0700', verified_email: true })
  // The sign-up claims a verified email, but the profile does not take its word for it and starts
  // at false.
  expect(profile).toMatchObject({ full_name: 'Ada Otieno', phone: '0700', verified_email: false })
  expect((await service.getOrCreateCustomerProfile()).id).toBe(profile.id)
  expect((await service.updateCustomerProfile(profile.id, { phone: '0711' })).phone).toBe('0711')
  // Goes past the service and updates the table through the client, so it is the database that has
  // to refuse. The code 42501 is PostgreSQL's insufficient privilege. The columns are tried one at
  // a time, since a single combined update would be refused even if just one of them were
  // protected.
  for (const forged of [
    { email },
    { verified_email: true },
    { total_spent: 1 },
    { user_id: nameless.user_id },
  ]) {
    const { error } = await backendClient.from('marketplace_customers').update(forged).eq('id', profile.id)
    expect(error?.code).toBe('42501')
  }
  // Another shopper's profile reads as null, the same as one that does not exist, and not as an
  // error.
  expect(await service.getCustomerProfile(nameless.id)).toBeNull()

  // Confirming the account is what turns the flag on, and the next profile request picks it up.
  await backend.database.query('update auth.accounts set confirmed_at = now() where id = $1', [
    profile.user_id,
  ])
  expect((await service.getOrCreateCustomerProfile()).verified_email).toBe(true)
})

test("an address book has one default, and is its shopper's alone", async () => {
  const { profile, token } = await signInAnew()
  // Always asks for the first shopper's addresses, whoever is acting, so the same call later shows
  // what a stranger sees.
  const book = async () => (await service.getCustomerAddresses(profile.id)).map((a) => [a.city, a.is_default])
  const first = await service.addAddress({ id: newId(), city: 'Nairobi', is_default: true })
  // Adding a second default takes the mark off the first, so Nairobi drops to false without being
  // updated itself.
  await service.addAddress({ id: newId(), city: 'Kisumu', is_default: true })
  expect(await book()).toEqual([
    ['Kisumu', true],
    ['Nairobi', false],
  ])
  await service.updateAddress(first.id, { is_default: true })

  // A stranger sees an empty book and cannot update an address in it. Deleting raises no error but
  // removes nothing, which is proved further down when the owner still finds Nairobi as the
  // default.
  await signInAnew()
  expect(await book()).toEqual([])
  await expect(service.updateAddress(first.id, { city: 'Elsewhere' })).rejects.toThrow('Address not found')
  await service.deleteAddress(first.id)

  actAs(backend, token)
  expect((await service.getDefaultAddress(profile.id))?.city).toBe('Nairobi')
  // Deleting the default does not promote another address: Kisumu stays, and the book has no
  // default.
  await service.deleteAddress(first.id)
  expect(await book()).toEqual([['Kisumu', false]])
})

test('the checkout starts from the default address, with its apartment', async () => {
  const { profile } = await signInAnew({ full_name: 'Ada Otieno' })
  const place = { address_line1: '1 Moi Avenue', address_line2: 'Flat 4B', city: 'Nairobi' }
  await service.addAddress({ id: newId(), ...place, phone: '0700', is_default: true })
  const { appQueryClient } = await import('@/foundation/backend/query-client')
  const { knownContactQuery } = await import('../checkout/checkout-service')
  // The two address lines are joined with a comma into the single field the checkout uses, and the
  // city is not part of it.
  expect((await appQueryClient.fetchQuery(knownContactQuery(profile.user_id))).contact).toMatchObject({
    fullName: 'Ada Otieno',
    phone: '0700',
    address: '1 Moi Avenue, Flat 4B',
  })
})

test("a guest's wishlist moves into the account with its sizes, keeping what failed for the next load", async () => {
  const wishlist = await import('../wishlist/wishlist-items')
  stubLocalStorage()
  // The products come from two different shops, so the list is not tied to one store.
  const mug = (await listProduct(backend, (await openSellingShop(backend)).id, 'Mug')).small
  const tray = (await listProduct(backend, (await openSellingShop(backend)).id, 'Tray')).large
  for (const product of [mug, tray]) await wishlist.addWishlistItem(false, product)
  const load = async (signedIn: boolean) =>
    (await wishlist.loadWishlist(signedIn)).map((item) => [item.productName, item.size, item.price])
  const savedTray = ['Tray', 'Large', 150]
  expect(await load(false)).toEqual([['Mug', 'Small', 100], savedTray])

  await signInAnew()
  // Makes the first `add_to_wishlist` call fail while the guest's items are being moved. The mug
  // is lost to that failure and only the tray reaches the account on this load.
  dropNextResponse('add_to_wishlist', { arrives: false })
  expect(await load(true)).toEqual([savedTray])
  // Taken offline after it was saved, the tray keeps its place in the list but loses its name,
  // size and price. The same load brings in the mug, which shows that the failed item was kept and
  // tried again.
  await backend.database.query('update products set is_online_enabled = false where id = $1', [
    tray.product_id,
  ])
  expect(await load(true)).toEqual([
    ['Mug', 'Small', 100],
    ['Product Unavailable', null, 0],
  ])
  // Once both items have moved, the guest list is empty. Removing an item returns what remains,
  // here the mug alone.
  expect(await load(false)).toEqual([])
  expect(await wishlist.removeWishlistItem(true, tray.product_id)).toMatchObject([{ productName: 'Mug' }])
})

test('an order that is collected is never in transit', () => {
  // The same 'shipped' status gets its label from whether the order has a pickup place.
  const pickup = { address: 'Moi Avenue', hours: null, phone: null }
  expect(orderStatusStyle({ status: 'shipped', pickup }).label).toBe('Ready for Pickup')
  expect(orderStatusStyle({ status: 'shipped', pickup: null }).label).toBe('In Transit')
})

test('the order of a store that was suspended stays, and says so', async () => {
  const { marketplaceOrderService } = await import('../orders/marketplace-order-service')
  const { id: storeId } = await openSellingShop(backend)
  const { profile } = await signInAnew()
  await backend.database.query(
    `insert into online_orders (store_id, customer_id, order_number, total_amount) values ($1, $2, 'MKT0', 100)`,
    [storeId, profile.id],
  )
  // Suspended after the order exists, so the test covers reading an old order and not placing a
  // new one.
  await backend.database.query('update stores set is_active = false where id = $1', [storeId])
  expect((await marketplaceOrderService.getCustomerOrders(profile.id)).map(toShopOrderView)).toMatchObject([
    { orderNumber: 'MKT0', isStoreClosed: true },
  ])
})

test('a shopper reviews their own delivered order, once, and the product shows it when approved', async () => {
  const { submitOrderReview } = await import('./orders/order-history-service')
  const { marketplaceOrderService } = await import('../orders/marketplace-order-service')
  const { small } = await listProduct(backend, (await openSellingShop(backend)).id, 'Mug')
  // Without a name of their own, so that the order's is shown and not the start of their email address.
  const { profile, token } = await signInAnew()
  const orderId = randomUUID()
  // One statement inserts the order and then its item, which takes the order's id from the first
  // insert. No status is given, so the order starts out undelivered, as the first refusal below
  // relies on.
  await backend.database.query(
    `with placed as (
       insert into online_orders (id, store_id, customer_id, customer_name, order_number, total_amount)
       values ($1, $2, $3, 'Ada Otieno', 'MKT1', 100) returning id)
     insert into online_order_items
       (store_id, order_id, product_id, variant_id, product_name, quantity, unit_price, total_price)
     select $2, id, $4, $5, 'Mug', 1, 100, 100 from placed`,
    [orderId, small.store_id, profile.id, small.product_id, small.variant_id],
  )
  const orders = await marketplaceOrderService.getCustomerOrders(profile.id)
  expect(orders).toMatchObject([{ is_store_closed: false }])
  // The item is stored as plain 'Mug', and the size in the shown name comes from its variant.
  expect(orders.flatMap((order) => toShopOrderView(order).items)).toMatchObject([{ name: 'Mug – Small' }])
  // A function and not a promise, so every check submits again as whoever is acting at that
  // moment.
  const review = (rating = 4) => submitOrderReview(orderId, { rating, body: 'Lovely' })

  await expect(review()).rejects.toThrow('once it is delivered')
  await backend.database.query(`update online_orders set order_status = 'delivered' where id = $1`, [orderId])
  // The order is delivered by now, so this refusal can only be about whose order it is. The rating
  // of 6 is tried before the valid review, because afterwards the order would already count as
  // reviewed.
  await signInAnew()
  await expect(review()).rejects.toThrow('Order not found')
  actAs(backend, token)
  await expect(review(6)).rejects.toThrow('1 to 5 stars')
  await review()
  await expect(review()).rejects.toThrow('already reviewed')
  expect((await marketplaceOrderService.getCustomerOrders(profile.id)).map(toShopOrderView)).toMatchObject([
    { isReviewed: true },
  ])
  expect(
    await backend.database.query('select * from product_reviews where order_id = $1', [orderId]),
  ).toMatchObject([
    {
      status: 'pending',
      rating: 4,
      body: 'Lovely',
      customer_name: 'Ada Otieno',
      product_id: small.product_id,
    },
  ])

  const { backendClient } = await import('@/foundation/backend/backend-client')
  const shown = async () =>
    (await backendClient.rpc('storefront_reviews', { p_product_id: small.product_id }).throwOnError()).data
  // A pending review counts for nothing, and with none approved the average is null, not 0.
  expect(await shown()).toEqual({ total: 0, average_rating: null, newest: [] })
  await backend.database.query(`update product_reviews set status = 'approved' where order_id = $1`, [
    orderId,
  ])
  // The public result shortens the stored name 'Ada Otieno' to 'Ada'.
  expect(await shown()).toMatchObject({
    total: 1,
    average_rating: 4,
    newest: [{ rating: 4, body: 'Lovely', reviewer: 'Ada' }],
  })
})

// Covers the stored shapes an address may have: an object, the same object as JSON text, one with
// `line1` as its key, and plain text that is not JSON and is shown as it stands. Null reads 'N/A'.
test.each([
  [{ address: '1 Moi Avenue' }, '1 Moi Avenue'],
  ['{"address":"1 Moi Avenue"}', '1 Moi Avenue'],
  [{ line1: '1 Moi Avenue' }, '1 Moi Avenue'],
  ['Behind the market', 'Behind the market'],
  [null, 'N/A'],
])('the delivery address %j reads %s', (stored, shown) => {
  expect(deliveryAddressOf(stored)).toBe(shown)
})
