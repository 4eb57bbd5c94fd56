/*
 * Runs the store and currency services against one test backend, with Ada's and Bob's shops opened
 * once for all tests. The client acts as whoever's token its mocked session holds, so a test
 * changes user by swapping that token, while `rows` sends SQL straight to the database. Before
 * each test Ada is signed in again and the remembered stores and store context are cleared.
 * Database rows are not reset in between, so a change made by one test is there for the next.
 */
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { openTestApp } from '../../../backend/testing/app-client.ts'
import { addEmployee, openShop, sessionToken } from '../../../backend/testing/shops.ts'

const backend = await openTestApp()
/**
 * Imported here and not at the top, because static imports would be evaluated before `openTestApp`
 * has run.
 */
const { backendClient: client, setGlobalStoreContext } = await import('../backend/backend-client.ts')
const stores = await import('./store-service.ts')
const { getStoreCurrencyDescriptor } = await import('../money/store-currencies.ts')
const { storeCurrencyService: currencies } = await import('../money/store-currency-service.ts')
afterAll(() => backend.close())

const ada = await openShop(backend, 'Ada')
const bob = await openShop(backend, 'Bob')
const rows = <Row extends object>(sql: string, values: unknown[] = []) =>
  backend.database.query<Row>(sql, values)
const signIn = async (userId: string) => signInWith(await sessionToken(backend, userId))
/**
 * Spying again on the same method reuses its mock, so the latest token simply replaces the one
 * before. The cast is needed because the session holds nothing but its token.
 */
const signInWith = (token: string) => {
  vi.spyOn(client.auth, 'getSession').mockResolvedValue({
    data: { session: { access_token: token } },
    error: null,
  } as never)
}

beforeAll(() => void vi.spyOn(console, 'log').mockImplementation(() => undefined))
beforeEach(async () => {
  await signIn(ada.ownerId)
  // The service keeps a user for 5 seconds and a list of stores for 30, so an earlier test's
  // answer could otherwise be given here.
  stores.forgetUserStores()
  setGlobalStoreContext(null)
})

/**
 * Forgets first, so that each call reads the backend. The cache goes by email before id, and
 * callers who override just the id keep Ada's email: without forgetting, they would be given Ada's
 * list.
 */
const listed = async (user: object = {}) => {
  stores.forgetUserStores()
  const matchingStores = await stores.getCurrentUserStores({
    id: ada.ownerId,
    email: 'ada@shop.test',
    ...user,
  })
  return matchingStores.map(({ store_name }) => store_name)
}

test('people see the active stores that they work in, and without any place to work none', async () => {
  expect(await listed()).toEqual(['Ada'])
  // The membership itself remains, so the service finds it, drops its inactive store and never
  // goes on to look for a home store.
  await rows('update stores set is_active = false where id = $1', [ada.id])
  expect(await listed()).toEqual([])
  await rows('update stores set is_active = true where id = $1', [ada.id])

  const [loner] = await rows<{ id: string }>(
    "insert into users (email) values ('eve@shop.test') returning id",
  )
  await signIn(loner?.id ?? '')
  expect(await listed({ id: loner?.id })).toEqual([])
  // A passed `store_id` only makes the service look up the home store in the user's own row; the
  // passed value is not itself used to find a store. So claiming Bob's shop yields nothing until
  // the row names it.
  expect(await listed({ id: loner?.id, store_id: stores.MASTER_STORE_ID })).toEqual([])
  expect(await listed({ id: loner?.id, store_id: bob.id })).toEqual([])
  await rows('update users set store_id = $1 where id = $2', [bob.id, loner?.id])
  expect(await listed({ id: loner?.id, store_id: bob.id })).toEqual(['Bob'])
})

test('the list is read once in 30 seconds', async () => {
  const user = { id: ada.ownerId, email: 'ada@shop.test' }
  const first = await stores.getCurrentUserStores(user)
  // `toBe` asks for the very same array. A second read would build a new one, equal but not
  // identical.
  expect(await stores.getCurrentUserStores(user)).toBe(first)
})

test('a taken code gives way to the next free one of the name', async () => {
  const codes = await import('./store-code-service.ts')
  await rows("update stores set store_code = 'BOBSSH' where id = $1", [bob.id])
  await rows("update stores set store_code = 'BOB001' where id = $1", [ada.id])
  // The blanks and small letters must not hide that this is the taken BOBSSH.
  expect(await codes.isStoreCodeAvailable(' bobssh ')).toBe(false)
  expect(await codes.isStoreCodeAvailable('  ')).toBe(false)
  // BOBSSH is held by Bob's shop and BOB001 by Ada's, which leaves BOB002 as the next one.
  expect(await codes.generateStoreCode("Bob's Shop")).toBe('BOB002')
})

test('no code that a store can be given belongs to the platform', async () => {
  const codes = await rows<{ store_code: string }>('select store_code from stores where is_master_store')
  // Comparing with a list of one also proves that there is exactly one master store.
  expect(codes.map(({ store_code }) => store_code.length > 6)).toEqual([true])
})

test('a store keeps one default currency, one for other regions, and the outlines of its regions', async () => {
  await currencies.ensureStoreCurrency(ada.id, {
    currency_code: 'usd',
    currency_name: 'US Dollar',
    is_default: true,
  })
  // A second default takes over from the first: USD, saved above as "usd", must lose the mark.
  await currencies.ensureStoreCurrency(ada.id, { currency_code: 'KES', exchange_rate: 129, is_default: true })
  // Ensuring a currency that exists already must not add a second row, so the list below still has
  // two.
  await currencies.ensureStoreCurrency(ada.id, { currency_code: 'USD' })
  await currencies.setFallbackCurrency(ada.id, 'USD')
  const list = await currencies.getStoreCurrencies(ada.id)
  expect(list.map((one) => [one.currency_code, one.is_default, one.is_fallback])).toEqual([
    ['KES', true, false],
    ['USD', false, true],
  ])
  await currencies.setFallbackCurrency(ada.id, null)
  expect((await currencies.getStoreCurrencies(ada.id)).some(({ is_fallback }) => is_fallback)).toBe(false)

  const geometry = {
    type: 'Polygon' as const,
    coordinates: [
      [
        [0, 0],
        [1, 0],
        [1, 1],
        [0, 0],
      ],
    ],
  }
  const kenya = { name: 'Kenya', display_name: 'Kenya', short_name: 'KE', geometry }
  await currencies.setCurrencyRegions(ada.id, 'KES', [{ ...kenya, name: 'Old' }])
  // The second call replaces the regions of the first, so "Old" must be gone.
  await currencies.setCurrencyRegions(ada.id, 'KES', [kenya])
  expect(await currencies.getCurrencyRegions(ada.id, 'KES')).toEqual([kenya])
  const [first] = await currencies.getStoreCurrencies(ada.id)
  // The list of currencies carries the names alone; the outlines come from `getCurrencyRegions`.
  expect(first?.region_labels).toEqual([{ name: 'Kenya', display_name: 'Kenya', short_name: 'KE' }])

  // Ada is signed in and the shop is Bob's. 42501 is PostgreSQL's code for insufficient privilege.
  await expect(currencies.setFallbackCurrency(bob.id, null)).rejects.toMatchObject({ code: '42501' })
})

test('a change of a currency that the role does not allow is no success', async () => {
  await currencies.createStoreCurrency(ada.id, { currency_code: 'JPY' })
  // Reads the list anew at each call, so the expectations see what is stored and not an earlier
  // copy.
  const yen = async () =>
    (await currencies.getStoreCurrencies(ada.id)).find(({ currency_code }) => currency_code === 'JPY')
  const id = (await yen())?.id ?? ''
  await currencies.updateStoreCurrency(id, { exchange_rate: 150 })

  signInWith(await addEmployee(backend, ada, 'manager'))
  await expect(currencies.updateStoreCurrency(id, { exchange_rate: 1 })).rejects.toThrow('does not allow')
  await expect(currencies.deleteStoreCurrency(id)).rejects.toThrow('does not allow')
  // The rate still being 150 shows that neither refused call changed or removed the row.
  expect(await yen()).toMatchObject({ exchange_rate: 150 })

  await signIn(ada.ownerId)
  await currencies.deleteStoreCurrency(id)
  expect(await yen()).toBeUndefined()
})

test('rates and places come from outside services, and are empty where those fail', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => undefined)
  const outside = vi.spyOn(globalThis, 'fetch')
  // Runs even if an expectation fails, so that the fake answers don't reach later tests.
  onTestFinished(() => outside.mockRestore())
  outside.mockResolvedValueOnce(Response.json({ rates: { KES: 140 } }))
  expect(await currencies.getLatestExchangeRates('EUR')).toEqual({ KES: 140 })
  expect(outside.mock.lastCall?.[0]).toMatch(/\/v6\/latest\/EUR$/)
  expect(await currencies.searchRegions('ab')).toEqual([])
  // Still the one call for the rates: a search for two letters is answered without asking the
  // service.
  expect(outside).toHaveBeenCalledOnce()

  outside.mockResolvedValue(new Response('', { status: 503 }))
  // The array is evaluated in order, so the search comes last and its address is the one checked
  // below.
  expect([await currencies.getLatestExchangeRates(), await currencies.searchRegions('A & B')]).toEqual([
    {},
    [],
  ])
  expect(outside.mock.lastCall?.[0]).toContain('/search?q=A+%26+B&format=json&limit=8')
})

test('one currency can have the outlines of several large countries', async () => {
  const outside = vi.spyOn(globalThis, 'fetch').mockImplementation(async (input) => {
    // Without a tolerance this becomes 0 and the outline has 40,000 points; with 0.01 it has
    // 1,000. So the size of the answer depends on whether the search asks for simplified outlines.
    const tolerance = Number(new URL(String(input)).searchParams.get('polygon_threshold'))
    const outline = Array.from({ length: tolerance ? 10 / tolerance : 40_000 }, (_, at) => [at / 1000, 0])
    return Response.json([
      { display_name: 'Land', name: 'Land', geojson: { type: 'Polygon', coordinates: [outline] } },
    ])
  })
  const [land] = await currencies.searchRegions('Land')
  outside.mockRestore()
  const geometry = land?.geojson as Parameters<typeof currencies.setCurrencyRegions>[2][number]['geometry']
  // All three share the outline that was found, so the save carries its points three times.
  const regions = ['Germany', 'France', 'Spain'].map((name) => ({
    name,
    display_name: name,
    short_name: name,
    geometry,
  }))
  await currencies.ensureStoreCurrency(ada.id, { currency_code: 'EUR' })
  await currencies.setCurrencyRegions(ada.id, 'EUR', regions)
  expect(await currencies.getCurrencyRegions(ada.id, 'EUR')).toHaveLength(3)
})

test('a store’s logo is the one for the place, else its own, and nothing for strangers', async () => {
  await rows("update stores set logo_url = '/ada.png' where id = $1", [ada.id])
  await rows("insert into store_settings (store_id, theme_color) values ($1, '#123456')", [ada.id])
  expect(await stores.getStoreBranding(ada.id)).toEqual({
    logoUrl: '/ada.png',
    themeColor: '#123456',
    logoNote: null,
  })
  await rows(
    "insert into store_logo_variants (store_id, variant, url, usage_note) values ($1, 'primary', '/wide.png', 'On white')",
    [ada.id],
  )
  // The variant for the default placement, "primary", now comes before the store's own "/ada.png".
  expect(await stores.getStoreBranding(ada.id)).toMatchObject({ logoUrl: '/wide.png', logoNote: 'On white' })
  await signIn(bob.ownerId)
  // A stranger gets nulls and no error, because the service treats whatever it can't read as
  // missing.
  expect(await stores.getStoreBranding(ada.id)).toEqual({ logoUrl: null, themeColor: null, logoNote: null })
})

test('only a currency that was really read is remembered', async () => {
  await signIn(bob.ownerId)
  // Bob's shop has no currency yet, so this is the fallback. Had it been remembered, the next call
  // could not give GBP.
  expect(await getStoreCurrencyDescriptor(bob.id)).toEqual({ code: 'USD', symbol: '$' })
  await rows("insert into store_currencies (store_id, currency_code, is_default) values ($1, 'GBP', true)", [
    bob.id,
  ])
  expect(await getStoreCurrencyDescriptor(bob.id)).toEqual({ code: 'GBP', symbol: '£' })
  await rows("update store_currencies set currency_code = 'EUR' where store_id = $1", [bob.id])
  // The row says EUR by now, but GBP was really read and is therefore kept.
  expect(await getStoreCurrencyDescriptor(bob.id)).toEqual({ code: 'GBP', symbol: '£' })
})
