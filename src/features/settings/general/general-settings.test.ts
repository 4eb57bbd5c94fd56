/*
 * Runs the services behind the general settings against a test backend and checks what they leave
 * in the database, in the payment settings and in mails. The tests share one backend, but those
 * that need a store open their own. `actAs` decides whose rights the service calls after it have,
 * so its place within a test matters. Direct queries on `backend.database` set up or read state
 * without going through the services.
 */
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest'
import { queueCustomerMessage } from '../../../../backend/server/mail/mail.jobs.ts'
import { actAs, openTestApp } from '../../../../backend/testing/app-client.ts'
import type { TestBackend } from '../../../../backend/testing/backend.ts'
import { runJobs } from '../../../../backend/testing/jobs.ts'
import { addEmployee, openShop } from '../../../../backend/testing/shops.ts'
import { storeDetailsSchema } from './store-details-schema.ts'

/**
 * `typeof import` gives the types without loading anything, so the modules can be filled in later.
 */
let backend: TestBackend
let details: typeof import('./store-details-service.ts')
let logos: typeof import('./logo-variants-service.ts')
let wholesale: typeof import('./wholesale-request-service.ts')
let currencies: typeof import('@/foundation/money/store-currency-service')
let payment: typeof import('@/services/settings/store-settings-service')

beforeAll(async () => {
  backend = await openTestApp()
  // Loaded only once the test app is open; static imports would load these modules before it.
  details = await import('./store-details-service.ts')
  logos = await import('./logo-variants-service.ts')
  wholesale = await import('./wholesale-request-service.ts')
  currencies = await import('@/foundation/money/store-currency-service')
  payment = await import('@/services/settings/store-settings-service')
})
// Takes back the faked exchange rates, which would otherwise reach the next test.
afterEach(() => vi.restoreAllMocks())
afterAll(() => backend.close())

/**
 * The starting point for the rate tests: one dollar is 0.8 euros, with a manual rate of 0.9 beside
 * it, and the francs' 0 stands for no usable rate. `returns_window_days` is there to show that
 * later writes keep the settings they do not touch.
 */
async function openDollarShop() {
  const shop = await openShop(backend, 'Corner')
  await backend.database.query(
    `update stores set currency = 'USD', settings = '{"returns_window_days": 7}' where id = $1`,
    [shop.id],
  )
  await backend.database.query(
    `insert into store_currencies (store_id, currency_code, exchange_rate, is_default, manual_rate_override)
     values ($1, 'USD', 1, true, null), ($1, 'EUR', 0.8, false, 0.9), ($1, 'CHF', 0, false, null)`,
    [shop.id],
  )
  actAs(backend, shop.token)
  return shop
}

/**
 * Changes the name along with the currency, so that a test can see that both were saved.
 */
const saveWith = (storeId: string, currency: string) =>
  details.saveStoreDetails(storeId, { store_name: 'Renamed', timezone: 'Europe/Paris', currency })

const storeRow = async (id: string) =>
  (await backend.database.query('select store_name, currency, settings from stores where id = $1', [id]))[0]

test.each([
  ['www.corner.example', 'https://www.corner.example'],
  ['http://corner.example', 'http://corner.example'],
  ['corner.example/@us', 'https://corner.example/@us'],
  ['@corner.shop', '@corner.shop'],
  ['', ''],
])('the website "%s" is stored as "%s"', (typed, stored) => {
  expect(storeDetailsSchema.shape.website.parse(typed)).toBe(stored)
})

test('what another window has saved since is kept', async () => {
  const shop = await openDollarShop()
  // The second save sends the phone alone, as a window opened before the first would. Time zone
  // and currency have to survive it, and no currency change may be reported.
  await details.saveStoreDetails(shop.id, { timezone: 'Africa/Nairobi', currency: 'EUR' })
  expect(await details.saveStoreDetails(shop.id, { phone: '0700' })).toEqual({ currencyChanged: false })
  const [row] = await backend.database.query('select phone, timezone, currency from stores where id = $1', [
    shop.id,
  ])
  expect(row).toEqual({ phone: '0700', timezone: 'Africa/Nairobi', currency: 'EUR' })
})

test('a store that was opened without a country can choose one, once', async () => {
  const shop = await openDollarShop()
  await backend.database.query('update stores set country = null where id = $1', [shop.id])
  // The second country is ignored without an error: a rejected save would fail the loop.
  for (const country of ['Kenya', 'Uganda']) await details.saveStoreDetails(shop.id, { country })
  expect(await backend.database.query('select country from stores where id = $1', [shop.id])).toEqual([
    { country: 'Kenya' },
  ])
})

// Rates count units for one unit of the default currency, so a change divides them all by the new
// default's old rate. For EUR that is 1 / 0.8 = 1.25 dollars. For GBP, which the store lacks, the
// fetched 0.5 serves: dollars 1 / 0.5 = 2, euros 0.8 / 0.5 = 1.6, their manual rate 0.9 / 0.5 =
// 1.8. The francs' stored 0 is unusable, so the fetched 4 steps in and euros become 0.8 / 4 = 0.2.
// For JPY nothing is known, and the other rates are emptied.
test.each([
  ['USD', ['CHF 0', 'EUR 0.8 0.9', 'USD 1 default']],
  // No rate is known, as without a connection to the rates' provider.
  ['JPY', ['CHF', 'EUR', 'JPY 1 default', 'USD']],
  ['EUR', ['CHF 0', 'EUR 1 default', 'USD 1.25']],
  ['GBP', ['CHF 0', 'EUR 1.6 1.8', 'GBP 1 default', 'USD 2']],
  ['CHF', ['CHF 1 default', 'EUR 0.2 0.225', 'USD 0.25']],
])('saving with %s leaves the rates %j', async (currency, expected) => {
  // EUR is 9 here but 0.8 in the store, so the expected 1.25 proves that a stored rate goes before
  // a fetched one.
  vi.spyOn(currencies.storeCurrencyService, 'getLatestExchangeRates').mockResolvedValue({
    EUR: 9,
    GBP: 0.5,
    CHF: 4,
  })
  const shop = await openDollarShop()
  await saveWith(shop.id, currency)
  // `concat_ws` skips nulls, so a currency without a rate shrinks to its code, while a rate of 0
  // still shows.
  const rows = await backend.database.query<{ line: string }>(
    `select concat_ws(' ', currency_code, exchange_rate, manual_rate_override, case when is_default then 'default' end) as line
     from store_currencies where store_id = $1 order by currency_code`,
    [shop.id],
  )
  expect(rows.map(({ line }) => line)).toEqual(expected)
  expect(await storeRow(shop.id)).toMatchObject({ store_name: 'Renamed', currency })
})

test('a processor that charged in the store’s currency charges in the new one', async () => {
  const shop = await openDollarShop()
  // Only the first matches the store's dollars. It ends as null, which follows the store's
  // currency; the francs were a choice of their own and stay.
  const charged = { stripe_default_currency: 'USD', paypal_default_currency: 'CHF' }
  await payment.updatePaymentSettings(shop.id, charged)
  await saveWith(shop.id, 'EUR')
  expect(await payment.getPaymentSettings(shop.id)).toMatchObject({
    ...charged,
    stripe_default_currency: null,
  })
})

test('PayPal, which takes no shillings, still charges in dollars after a change to them', async () => {
  vi.spyOn(currencies.storeCurrencyService, 'getLatestExchangeRates').mockResolvedValue({ KES: 130 })
  const shop = await openDollarShop()
  // Null would follow the store into shillings, so the save has to write USD in its place.
  await payment.updatePaymentSettings(shop.id, { paypal_default_currency: null })
  await saveWith(shop.id, 'KES')
  expect(await payment.getPaymentSettings(shop.id)).toMatchObject({
    stripe_default_currency: null,
    paypal_default_currency: 'USD',
  })
})

test('the returns switch keeps the other settings, and a cashier changes nothing', async () => {
  const shop = await openDollarShop()
  await details.setReturnsEnabled(shop.id, true)
  // From here on the calls run as a cashier. The row read at the end still has the value saved
  // before, so none of the refused calls went through.
  actAs(backend, await addEmployee(backend, shop, 'cashier'))
  await expect(details.setReturnsEnabled(shop.id, false)).rejects.toThrow('Your role')
  await expect(saveWith(shop.id, 'EUR')).rejects.toThrow('Your role')
  await expect(details.removeStoreLogo(shop.id, 'https://shop.example/logo.png')).rejects.toThrow()
  expect((await storeRow(shop.id))?.settings).toEqual({ returns_window_days: 7, returns_enabled: true })
})

test('mails show the logo that suits a white page best', async () => {
  const shop = await openDollarShop()
  const mailedLogo = async () => {
    await queueCustomerMessage(backend.database, shop.id, {
      to: 'ada@mail.example',
      subject: 'Hello',
      text: [],
    })
    await runJobs(backend)
    // Takes the first part of the image's path from the newest mail, so a logo stored under
    // `/main` gives `main`. A mail without a logo gives undefined. The mail is only queued until
    // `runJobs` has sent it.
    return backend.mails.at(-1)?.html?.match(/<img src="https:\/\/shop.example\/(\w+)/)?.[1]
  }
  expect(await mailedLogo()).toBeUndefined()
  await backend.database.query(`update stores set logo_url = 'https://shop.example/main' where id = $1`, [
    shop.id,
  ])
  // The order matters, as each variant is added to those before it: one for dark backgrounds does
  // not displace the main logo, `primary` does, and `light_bg` goes before `primary`. Deleting it
  // brings `primary` back.
  for (const [variant, shown] of [
    ['dark_bg', 'main'],
    ['primary', 'primary'],
    ['light_bg', 'light_bg'],
  ] as const) {
    await logos.upsertStoreLogoVariant(shop.id, variant, `https://shop.example/${variant}`)
    expect(await mailedLogo()).toBe(shown)
  }
  await logos.deleteStoreLogoVariant(shop.id, 'light_bg')
  expect(await mailedLogo()).toBe('primary')
})

test('guidance for a logo keeps the image that somebody else has uploaded meanwhile', async () => {
  const shop = await openDollarShop()
  const stored = () =>
    backend
      .client(shop.token)
      .from('store_logo_variants')
      .select('id, url, usage_note')
      .single()
      .throwOnError()
  await logos.upsertStoreLogoVariant(shop.id, 'icon', 'https://shop.example/old')
  const { id } = (await stored()).data
  await logos.upsertStoreLogoVariant(shop.id, 'icon', 'https://shop.example/new')
  // The id was read before the second upload and still fits, because uploading the same variant
  // again keeps its row. The update names only the note, so the new image stays.
  await logos.updateLogoGuidance(shop.id, { id, usage_note: 'Never stretch it' })
  expect((await stored()).data).toEqual({
    id,
    url: 'https://shop.example/new',
    usage_note: 'Never stretch it',
  })
})

test('a store has one open wholesale request, and may ask again after a rejection', async () => {
  const shop = await openDollarShop()
  // Turns both outcomes into a string: the status if the request is accepted, the explanation if
  // it is refused.
  const ask = () =>
    wholesale
      .requestWholesaleConversion(shop.id, { vendorType: 'wholesaler', rationale: null })
      .then(({ status }) => status, wholesale.explainWholesaleRefusal)
  expect(await wholesale.getMyWholesaleConversionRequest(shop.id)).toBeNull()
  expect(await ask()).toBe('pending')
  expect(await ask()).toBe('You already have a request waiting on us.')
  // Needs no condition, since no other test here files a request.
  await backend.database.query(`update agency_b2b_conversion_requests set status = 'rejected'`)
  expect(await ask()).toBe('pending')
  expect(await wholesale.getMyWholesaleConversionRequest(shop.id)).toMatchObject({ status: 'pending' })
  await backend.database.query('update stores set b2b_enabled = true where id = $1', [shop.id])
  expect(await ask()).toBe('This store already sells wholesale.')
  // The store sells wholesale by now, yet the cashier is told about the permission: that check
  // comes first.
  actAs(backend, await addEmployee(backend, shop, 'cashier'))
  expect(await ask()).toBe('You need permission to manage settings to ask for this.')
})
