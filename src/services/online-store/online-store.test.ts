/*
 * Runs the delivery and opening-hours services against a test backend, so the rules of the
 * database functions are checked along with the client code. One backend and one shop are opened
 * for the whole file, and both groups build on that shop. Tests switch identity with actAs, and
 * the shop's own token is restored before each test. The data set up in each group's beforeAll is
 * shared by its cases, so changing a tier, zone or slot there can alter many expected values.
 */
import { afterAll, beforeAll, beforeEach, describe, expect, test } from 'vitest'
import { newId } from '@/foundation/runtime/new-id'
import { actAs, openTestApp } from '../../../backend/testing/app-client.ts'
import type { TestBackend } from '../../../backend/testing/backend.ts'
import { addEmployee, openShop, type Shop } from '../../../backend/testing/shops.ts'

let backend: TestBackend
let shop: Shop
/**
 * These typeof import types load nothing at run time. The modules themselves are imported in
 * beforeAll, after openTestApp has finished, and a static import would load them before it.
 */
let client: typeof import('@/foundation/backend/backend-client').backendClient
let pricing: typeof import('./delivery-pricing').DeliveryPricing
let location: typeof import('./location-service').LocationService
let settings: typeof import('./online-store-settings-service').OnlineStoreSettingsService

beforeAll(async () => {
  backend = await openTestApp()
  client = (await import('@/foundation/backend/backend-client')).backendClient
  pricing = (await import('./delivery-pricing')).DeliveryPricing
  location = (await import('./location-service')).LocationService
  settings = (await import('./online-store-settings-service')).OnlineStoreSettingsService
  shop = await openShop(backend, 'Corner')
  await backend.database.query(`select app.provision_store($1, 'retail')`, [shop.id])
})
afterAll(() => backend.close())
// Undoes the identity switches of the previous test. It does not run ahead of a group's beforeAll,
// which is why those call actAs themselves.
beforeEach(() => actAs(backend, shop.token))

const asVisitor = () => actAs(backend, backend.keys.anon)

describe('delivery', () => {
  const HOME = { latitude: 0, longitude: 30 }
  // The inverse of the distance formula along a meridian, with the same Earth radius: 1000 metres
  // become about 0.00899 degrees.
  const north = (meters: number) => ({ ...HOME, latitude: ((meters / 6_371_000) * 180) / Math.PI })
  // A closed ring around a point on the equator, as GeoJSON longitude and latitude pairs with the
  // first corner repeated at the end. square(31, 0.5) runs from 30.5 to 31.5 east and from -0.5 to
  // 0.5 north.
  const square = (x: number, half: number) =>
    [
      [-1, -1],
      [1, -1],
      [1, 1],
      [-1, 1],
      [-1, -1],
    ].map(([dx = 0, dy = 0]) => [x + dx * half, dy * half])
  // The default threshold of 0 is stored as null by createPricingTier, so these tiers still charge
  // an order total of 0.
  const tier = (
    tier_name: string,
    min: number,
    max: number,
    delivery_fee: number,
    free_delivery_threshold = 0,
  ) =>
    pricing.createPricingTier({
      id: newId(),
      store_id: shop.id,
      tier_name,
      min_distance_meters: min,
      max_distance_meters: max,
      delivery_fee,
      free_delivery_threshold,
    })
  const zone = (zone_name: string, delivery_fee: number, priority: number, zone_polygon: unknown) =>
    pricing.createDeliveryZone({
      id: newId(),
      store_id: shop.id,
      zone_name,
      delivery_fee,
      priority,
      zone_polygon,
    })

  beforeAll(async () => {
    actAs(backend, shop.token)
    await location.updateStoreLocation(shop.id, { ...HOME, delivery_radius_meters: 8000 })
    // The two tiers leave a gap between 1000 and 2000 metres on purpose, for the case between two
    // bands.
    await tier('Near', 0, 1000, 10)
    await tier('Far', 2000, 5000, 30, 500)
    // The first piece has a hole reaching 0.125 degrees from its centre at 31 east. The second
    // piece is a plain square around 33 east.
    const coordinates = [[square(31, 0.5), square(31, 0.125)], [square(33, 0.25)]]
    await zone('Region', 70, 2, { type: 'Feature', geometry: { type: 'MultiPolygon', coordinates } })
    // Town spans 31.3125 to 31.4375 east, which lies inside Region but outside its hole. Its
    // priority of 1 beats Region's 2, so the fee there is 90. The shape is sent as JSON text,
    // while Region is sent as a Feature object.
    await zone('Town', 90, 1, JSON.stringify(pricing.createPolygonGeoJSON([square(31.375, 0.0625)])))
  })

  test.each([
    ["on a band's edge", north(1000.4), 0, 10, true],
    ['between two bands', north(1000.6), 0, 30, true],
    ['just short of free delivery', north(5000), 499.99, 30, true],
    ['at the free threshold', north(5000), 500, 0, true],
    ['beyond the bands, within the radius', north(8000), 0, 30, true],
    ['beyond the radius', north(8001), 0, 30, false],
    ["on a zone's border", { latitude: 0.5, longitude: 31 }, 0, 70, true],
    ["in a zone's second piece", { latitude: 0, longitude: 33 }, 0, 70, true],
    ["in a zone's hole", { latitude: 0, longitude: 31 }, 0, 30, false],
    ['in two zones', { latitude: 0, longitude: 31.375 }, 0, 90, true],
  ])('a visitor %s', async (_, point, total, fee, deliverable) => {
    // The beforeEach hook has just restored the owner's token, so each case has to become a
    // visitor itself.
    asVisitor()
    // Distances are compared in whole metres: 1000.4 rounds to 1000 and pays Near's 10, while
    // 1000.6 rounds to 1001 and pays Far's 30. A fee is quoted even where delivery is refused, as
    // at 8001 metres or in the hole, which is about 111 km from the store.
    expect(await pricing.calculateDeliveryFee(shop.id, point, total)).toMatchObject({
      fee,
      distance_meters: Math.round(location.calculateDistance(HOME, point)),
    })
    expect(await location.isWithinDeliveryZone(shop.id, point)).toBe(deliverable)
  })

  test('a visitor finds the store and the zone at a point', async () => {
    asVisitor()
    expect(await location.findNearbyStores(north(900), 1000)).toMatchObject([
      { id: shop.id, distance_meters: 900 },
    ])
    expect(await location.findNearbyStores(north(1100), 1000)).toEqual([])
    // HOME is deliverable through the radius alone, so no zone applies there.
    expect(await pricing.getApplicableDeliveryZone(shop.id, HOME)).toBeNull()
    const zone = await pricing.getApplicableDeliveryZone(shop.id, { latitude: 0, longitude: 31.375 })
    // The zone was sent to the table as WKT but comes back as a GeoJSON object.
    expect(zone?.zone_polygon).toEqual({ type: 'Polygon', coordinates: [square(31.375, 0.0625)] })
  })

  test('a zone across the date line holds the addresses on both of its sides', async () => {
    const islands = await openShop(backend, 'Taveuni')
    actAs(backend, islands.token)
    // The ring runs from 179 to 181 degrees, past the usual limit of 180. The address at -179.5 is
    // the same meridian as 180.5 and so lies inside, while 178.5 falls short of the western edge.
    const zone_polygon = { type: 'Polygon', coordinates: [square(180, 1)] }
    await pricing.createDeliveryZone({
      id: newId(),
      store_id: islands.id,
      zone_name: 'Islands',
      delivery_fee: 5,
      priority: 1,
      zone_polygon,
    })
    const isReached = (longitude: number) =>
      location.isWithinDeliveryZone(islands.id, { latitude: 0, longitude })
    expect(await Promise.all([179.5, -179.5, 178.5].map(isReached))).toEqual([true, true, false])
    actAs(backend, shop.token)
  })

  test('touching bands and shapes that are no area are refused', async () => {
    // Near ends at 1000 and Middle would start there, so a shared end already counts as an
    // overlap.
    await expect(tier('Middle', 1000, 1500, 20)).rejects.toThrow(
      'Overlaps with existing tier "Near" (0-1000m)',
    )
    await expect(zone('Dot', 1, 1, { type: 'Point', coordinates: [1, 2] })).rejects.toThrow('Unsupported')
    for (const zone_polygon of ['POLYGON((a b))', { type: 'Point', coordinates: [1, 2] }, {}]) {
      // Inserting through the client skips parseZoneShape and toWkt, so the refusal has to come
      // from the backend. The client returns the error in its result instead of throwing, hence
      // the check on error.
      const { error } = await client
        .from('delivery_zones')
        .insert({ id: newId(), store_id: shop.id, zone_name: 'Broken', delivery_fee: 1, zone_polygon })
      expect(error?.message).toBe('Invalid polygon coordinates')
    }
  })

  test('only the store itself reads its exact point', async () => {
    const exact = { latitude: -1.286389, longitude: 36.817223 }
    const other = await openShop(backend, 'Hidden')
    // Reads the table directly, so the result shows what the backend gives each token rather than
    // what a service method selects.
    const point = async () =>
      (await client.from('stores').select('latitude, longitude').eq('id', other.id)).data
    actAs(backend, other.token)
    await location.updateStoreLocation(other.id, { ...exact, delivery_radius_meters: 500 })
    expect(await point()).toEqual([exact])
    for (const token of [backend.keys.anon, shop.token]) {
      actAs(backend, token)
      // Visitors and other owners get the point rounded to three decimals: -1.286389 becomes
      // -1.286, and 36.817223 becomes 36.817.
      expect(await point()).toEqual([{ latitude: -1.286, longitude: 36.817 }])
    }
  })

  test('a new store delivers nowhere until it has a place, and is open until it sets its hours', async () => {
    const fresh = await openShop(backend, 'Fresh')
    asVisitor()
    expect(await pricing.calculateDeliveryFee(fresh.id, HOME, 100)).toMatchObject({
      deliverable: false,
      reason: 'This store has not set up delivery',
    })
    // No hours have been set for this store, which counts as open rather than closed.
    expect(await settings.checkStoreIsOpen(fresh.id, '2030-01-06T03:00:00Z')).toMatchObject({ is_open: true })
    actAs(backend, fresh.token)
    await location.updateStoreLocation(fresh.id, { ...HOME, delivery_radius_meters: 8000 })
    await settings.addClosureException(fresh.id, {
      id: newId(),
      exception_date: '2030-01-07',
      exception_type: 'closed',
    })
    asVisitor()
    // The store has no tiers or zones, so its position and radius are enough to make a point
    // deliverable.
    expect(await location.isWithinDeliveryZone(fresh.id, HOME)).toBe(true)
    // A closure holds even for a store without weekly hours.
    expect(await settings.checkStoreIsOpen(fresh.id, '2030-01-07T12:00:00Z')).toMatchObject({
      is_open: false,
    })
  })

  test("a cashier and another store's owner change neither the location nor the settings", async () => {
    const stranger = await openShop(backend, 'Stranger')
    for (const token of [await addEmployee(backend, shop, 'cashier'), stranger.token]) {
      actAs(backend, token)
      // The values are valid in themselves, so the refusals below are about who is asking.
      // Likewise the 'Forged' band from 6000 to 7000 metres overlaps no existing tier.
      const moved = { latitude: 5, longitude: 5, delivery_radius_meters: 50 }
      await expect(location.updateStoreLocation(shop.id, moved)).rejects.toThrow()
      await expect(settings.updateStoreSettings(shop.id, { small_order_fee: 1 })).rejects.toThrow()
      await expect(tier('Forged', 6000, 7000, 0)).rejects.toThrow()
    }
  })
})

describe('opening hours', () => {
  const slot = (day_of_week: number, open_time: string, close_time: string) => ({
    day_of_week,
    open_time,
    close_time,
  })

  beforeAll(async () => {
    // The last delivery test leaves another owner's token in place, so the shop's own is set again
    // before its settings change.
    actAs(backend, shop.token)
    await settings.updateStoreSettings(shop.id, {
      timezone: 'Pacific/Auckland',
      min_delivery_amount: 200,
      small_order_threshold: 500,
      small_order_fee: 50,
    })
    // This Sunday slot exists only to be replaced by the next call. Sunday 6 January at 10:00
    // would fall inside it, yet the first case expects the store to be closed.
    await settings.setOperatingHours(shop.id, [slot(0, '09:00', '17:00')])
    // The second slot closes after midnight, so Monday's opening still holds at 01:59 on Tuesday.
    await settings.setOperatingHours(shop.id, [slot(1, '09:00', '12:00'), slot(1, '18:00', '02:00')])
    await settings.addClosureException(shop.id, {
      id: newId(),
      exception_date: '2030-01-14',
      exception_type: 'closed',
    })
    await settings.addClosureException(shop.id, {
      id: newId(),
      exception_date: '2030-01-21',
      exception_type: 'special_hours',
      open_time: '13:00',
      close_time: '14:00',
    })
  })

  // 7, 14 and 21 January 2030 are Mondays.
  test.each([
    ['06T10:00', false, true, '07T09:00'],
    ['07T09:00', true, true, null],
    ['07T12:00', false, true, '07T18:00'],
    ['08T01:59', true, true, null],
    ['13T23:59', false, true, '21T13:00'],
    ['14T00:00', false, false, '21T13:00'],
    ['14T10:00', false, false, '21T13:00'],
    ['21T10:00', false, true, '21T13:00'],
    ['21T13:30', true, true, null],
  ])("at %s in the store's zone", async (time, is_open, can_accept_orders, next) => {
    // Auckland is at +13:00 in January, so 09:00 on the 7th is sent as 20:00 UTC on the 6th. The
    // backend has to convert it to the store's zone to find the right day.
    const moment = (local: string) => new Date(`2030-01-${local}+13:00`)
    asVisitor()
    const status = await settings.checkStoreIsOpen(shop.id, moment(time).toISOString())
    // Outside its hours the store still accepts orders, but on the closed 14th it does not. The
    // closing time itself counts as closed, as 12:00 on the 7th shows.
    expect(status).toMatchObject({ is_open, can_accept_orders })
    // Comparing dates rather than text ignores how the backend writes the offset, and a null
    // passes through on both sides. From the 13th the next opening skips the closed Monday and
    // lands on the special hours of the 21st at 13:00.
    expect(status.next_open_time && new Date(status.next_open_time)).toEqual(next && moment(next))
  })

  test('a refused week leaves the old one in force', async () => {
    await expect(settings.setOperatingHours(shop.id, [slot(2, '09:00', '25:00')])).rejects.toThrow()
    actAs(backend, await addEmployee(backend, shop, 'cashier'))
    await expect(settings.setOperatingHours(shop.id, [])).rejects.toThrow('Your role')
    actAs(backend, shop.token)
    // Both Monday slots must survive the invalid time as well as the cashier's attempt to empty
    // the week.
    expect(await settings.getOperatingHours(shop.id)).toHaveLength(2)
  })

  test('a store closed by hand takes no orders and shows its message', async () => {
    // The shop stays closed by hand from here on, so a test about opening hours placed below would
    // meet this status.
    await settings.updateStoreSettings(shop.id, {
      online_store_status: 'closed',
      closure_message: 'Back soon',
    })
    expect(await settings.checkStoreIsOpen(shop.id)).toMatchObject({
      can_accept_orders: false,
      message: 'Back soon',
    })
  })

  // Delivery has a minimum of 200 and the small-order threshold is 500. A delivery of 150 is 50
  // short and cannot be rescued by a fee, while a pickup of 150 or a delivery of 200 can proceed
  // for 50. At exactly 500 no fee is due.
  test.each([
    [150, 'delivery', { valid: false, can_proceed_with_fee: false, shortfall: 50, small_order_fee: 0 }],
    [150, 'pickup', { valid: false, can_proceed_with_fee: true, small_order_fee: 50 }],
    [200, 'delivery', { valid: false, can_proceed_with_fee: true, small_order_fee: 50 }],
    [500, 'delivery', { valid: true, shortfall: 0, small_order_fee: 0 }],
  ] as const)('an order of %d for %s', async (total, type, check) => {
    asVisitor()
    expect(await settings.validateOrderThreshold(shop.id, total, type)).toMatchObject(check)
  })
})
