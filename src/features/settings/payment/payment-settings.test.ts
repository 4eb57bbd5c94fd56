/*
 * Checks the rules of the payment form, partly against a test backend: what is written, what is
 * read back, and which keys count as missing or as test keys. Tests of storage save through store
 * and read the same shop again; the others call the form's functions directly. One backend serves
 * the whole run, but each test opens its own shop and acts with that shop's token, so saved
 * settings don't carry over.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { PAYMENT_METHOD_IDS } from '@/services/payments/payment-methods'
import {
  createDefaultPaymentSettingsForm,
  MASKED_SECRET,
  type PaymentSettingsForm,
} from '@/services/settings/payment-settings'
import { actAs, openTestApp } from '../../../../backend/testing/app-client.ts'
import type { TestBackend } from '../../../../backend/testing/backend.ts'
import { addEmployee, openShop, type Shop } from '../../../../backend/testing/shops.ts'
import { hasTestKeys, lacksKeys, switchMethod, toPaymentForm, toPaymentRow } from './payment-form.ts'

let backend: TestBackend
let shop: Shop
/**
 * The import in the type is erased at run time, so it doesn't load the module early.
 */
let store: typeof import('./store-payment-form.ts').storePaymentForm
let getPaymentSettings: typeof import('@/services/settings/store-settings-service').getPaymentSettings

beforeAll(async () => {
  backend = await openTestApp()
  // Imported here because a static import would load the module before openTestApp has run.
  store = (await import('./store-payment-form.ts')).storePaymentForm
  getPaymentSettings = (await import('@/services/settings/store-settings-service')).getPaymentSettings
})
afterAll(() => backend.close())
beforeEach(async () => {
  shop = await openShop(backend, 'Corner')
  actAs(backend, shop.token)
  vi.spyOn(console, 'error').mockImplementation(() => {})
})

/**
 * Shared by all tests, so they spread it into new objects and never change it.
 */
const FRESH = createDefaultPaymentSettingsForm()
const load = async () => toPaymentForm(await getPaymentSettings(shop.id))
/**
 * Finds the secrets by the shop's id in their names. The sorting lets a test compare the same
 * position before and after a save.
 */
const secrets = () =>
  backend.database.query<{ name: string; secret: string }>(
    'select name, secret from app.secrets where strpos(name, $1) > 0 order by name',
    [shop.id],
  )

const typed = (form: PaymentSettingsForm, keys: Partial<PaymentSettingsForm['credentials']>) => ({
  ...form,
  credentials: { ...form.credentials, ...keys },
})
/**
 * Changes the environment alone and leaves the keys, so live(STRIPE) is a live form with test
 * keys.
 */
const live = (form: PaymentSettingsForm) => ({
  ...form,
  environment: { ...form.environment, stripe: 'live' },
})

const STRIPE = typed(
  { ...FRESH, inStore: { ...FRESH.inStore, stripe: true } },
  { stripe_publishable_key: 'pk_test_1', stripe_secret_key: 'sk_test_1' },
)

test('keys go into the vault and never come back, also for a method of the till alone', async () => {
  // The currency is given in lower case and the form names none, so toPaymentRow's upper-casing is
  // what makes it KES below.
  await store(shop.id, STRIPE, 'kes')
  const stored = await getPaymentSettings(shop.id)
  expect(JSON.stringify(stored)).not.toMatch(/[ps]k_test/)
  const form = toPaymentForm(stored)
  expect(form).toMatchObject({
    environment: { stripe: 'test' },
    currency: { stripe: 'KES' },
    credentials: {
      stripe_publishable_key: MASKED_SECRET,
      stripe_secret_key: MASKED_SECRET,
      stripe_webhook_secret: '',
    },
  })
  expect([form.enabled.stripe, form.inStore.stripe]).toEqual([false, true])

  // Only what was typed anew is sent.
  const [publishable, secret] = await secrets()
  // The secret key goes in as the mask, which typedCredentials doesn't count as typed, so its
  // stored entry has to stay the same.
  await store(shop.id, typed(form, { stripe_publishable_key: 'pk_test_2' }), 'KES')
  const [changed, kept] = await secrets()
  expect(kept).toEqual(secret)
  expect(changed?.secret).not.toBe(publishable?.secret)
  expect(await getPaymentSettings(shop.id)).toMatchObject({
    stripe_secret_key_vault_id: stored?.stripe_secret_key_vault_id,
  })
})

test('a form that was loaded earlier keeps what another window has switched on since', async () => {
  // A new store's row is all but empty.
  await backend.database.query('insert into payment_settings (store_id) values ($1)', [shop.id])
  const loaded = await getPaymentSettings(shop.id)
  const currency = { ...FRESH.currency, stripe: 'USD' }
  await store(shop.id, { ...live(STRIPE), currency }, 'KES', loaded)
  // This form comes from the row as loaded, where Stripe is still off. Written in full, it would
  // switch Stripe off again and set the environment back to test.
  await store(shop.id, { ...toPaymentForm(loaded), minimumAmount: '5' }, 'KES', loaded)
  expect(await load()).toMatchObject({
    minimumAmount: '5',
    inStore: { stripe: true },
    environment: { stripe: 'live' },
    currency: { stripe: 'USD' },
    credentials: { stripe_secret_key: MASKED_SECRET },
  })
})

test('a key is stored with the environment that it was typed for', async () => {
  await store(shop.id, STRIPE, 'KES')
  const loaded = await getPaymentSettings(shop.id)
  await store(shop.id, live(STRIPE), 'KES', loaded)
  // The form says test, just as loaded does, so the environment isn't a change in itself. It must
  // be written with the new key all the same, or a test key would end up under live.
  await store(shop.id, typed(toPaymentForm(loaded), { stripe_secret_key: 'sk_test_2' }), 'KES', loaded)
  expect(await load()).toMatchObject({ environment: { stripe: 'test' } })
})

test('a key that is refused leaves the settings as they were', async () => {
  await store(shop.id, { ...FRESH, minimumAmount: '5' }, 'KES')
  // Three spaces aren't the empty string, so they count as a typed key and are refused only when
  // it comes to encrypting them.
  const refused = { ...typed(STRIPE, { stripe_secret_key: '   ' }), minimumAmount: '9' }
  await expect(store(shop.id, refused, 'KES')).rejects.toThrow(
    'Failed to encrypt stripe credential: The credential is empty.',
  )
  // Neither the 9 nor the publishable key, which was acceptable by itself, may be left behind.
  expect(await load()).toMatchObject({ minimumAmount: '5', credentials: { stripe_publishable_key: '' } })

  // A cashier may not save even unchanged defaults; 42501 is PostgreSQL's code for insufficient
  // privilege.
  actAs(backend, await addEmployee(backend, shop, 'cashier'))
  await expect(store(shop.id, FRESH, 'KES')).rejects.toMatchObject({ code: '42501' })
})

test('a secret key can not be read back by filing it as the public one', async () => {
  await store(shop.id, STRIPE, 'KES')
  const { updatePaymentSettings } = await import('@/services/settings/store-settings-service')
  // This is the id of the stored secret key, not the key. Pointing a public key's column at it has
  // to be refused.
  const reference = (await getPaymentSettings(shop.id))?.stripe_secret_key_vault_id
  await expect(
    updatePaymentSettings(shop.id, { paystack_public_key_vault_id: reference }),
  ).rejects.toMatchObject({ code: '42501' })
})

// Each case gives its name, whether M-Pesa is on online, the kinds chosen and the columns
// expected. In the second, C2B is chosen but enabled.mpesa is false, so mpesa_c2b_enabled is false
// while mpesa_c2b_instore is true.
test.each<[string, boolean, { stkEnabled: boolean; c2bEnabled: boolean }, object]>([
  [
    'both kinds online',
    true,
    { stkEnabled: true, c2bEnabled: true },
    { mpesa: true, mpesa_c2b_enabled: true, mpesa_instore: true, mpesa_c2b_instore: true },
  ],
  [
    'the till number at the till alone',
    false,
    { stkEnabled: false, c2bEnabled: true },
    { mpesa: false, mpesa_c2b_enabled: false, mpesa_instore: false, mpesa_c2b_instore: true },
  ],
  [
    'the push at the till alone',
    false,
    { stkEnabled: true, c2bEnabled: false },
    { mpesa: false, mpesa_integration_mode: 'merchant_api', mpesa_instore: true, mpesa_c2b_instore: false },
  ],
])('M-Pesa, %s, is offered so and read back so', async (_, isOnline, kinds, columns) => {
  const form = switchMethod(
    { ...FRESH, mpesa: { ...FRESH.mpesa, ...kinds, businessNumber: ' 600 100' } },
    'mpesa',
    isOnline ? 'enabled' : 'inStore',
    true,
  )
  expect(toPaymentRow(form, 'KES')).toMatchObject(columns)
  await store(shop.id, form, 'KES')
  const again = await load()
  // The number was typed as " 600 100"; toPaymentRow drops its spaces.
  expect(again.mpesa).toMatchObject({ ...kinds, businessNumber: '600100' })
  expect([again.enabled.mpesa, again.inStore.mpesa]).toEqual([isOnline, true])
})

test.each([
  ['600 100', false],
  ['0712 345 678', true],
  ['+254712345678', true],
])('M-Pesa with the number %s counts as not set up: %s', (businessNumber, isLacking) => {
  const mpesa = { ...FRESH.mpesa, c2bEnabled: true, businessNumber }
  // Switched on first, because lacksKeys answers false for a method that isn't accepted anywhere.
  // "+254712345678" matches as +254, then 7, then eight digits, while "600 100" shrinks to six
  // digits and doesn't match.
  expect(lacksKeys(switchMethod({ ...FRESH, mpesa }, 'mpesa', 'inStore', true), 'mpesa')).toBe(isLacking)
})

// toPaymentForm falls back to cash for a default it doesn't recognise, so a method lost on the way
// would show up here as cash.
test.each(PAYMENT_METHOD_IDS)('%s can be the default method', async (method) => {
  await store(shop.id, { ...FRESH, defaultPaymentMethod: method }, 'KES')
  expect(await load()).toMatchObject({ defaultPaymentMethod: method })
})

test('empty fields are stored as what they mean', () => {
  const form = { ...FRESH, mpesa: { ...FRESH.mpesa, c2bTimeoutMinutes: 0 } }
  // An empty minimum means 0, but an empty maximum means no limit and has to be null, as 0 would
  // be a limit.
  expect(toPaymentRow(form, 'usd')).toMatchObject({
    minimum_amount: 0,
    maximum_amount: null,
    mpesa_c2b_timeout_minutes: 10,
    mpesa_business_number: null,
    stripe_default_currency: 'USD',
  })
  expect(toPaymentForm(null)).toEqual(FRESH)
})

test('an amount is read as people write it, and refused where it can’t be read', () => {
  const row = (maximumAmount: string) => toPaymentRow({ ...FRESH, maximumAmount }, 'KES')
  expect(row('1,250.50')).toMatchObject({ maximum_amount: 1250.5 })
  // readLimit throws the message from unreadAmount, so no row is made at all.
  expect(() => row('5-10')).toThrow('Write “5-10” as a plain number')
})

test('a method accepted online is accepted at the till, and stays there when it goes off online', () => {
  const online = switchMethod(FRESH, 'paypal', 'enabled', true)
  expect([online.enabled.paypal, online.inStore.paypal]).toEqual([true, true])
  // The request to switch off is overruled, as inStore becomes false || true while PayPal is on
  // online.
  expect(switchMethod(online, 'paypal', 'inStore', false).inStore.paypal).toBe(true)
  const off = switchMethod(online, 'paypal', 'enabled', false)
  expect([off.enabled.paypal, off.inStore.paypal]).toEqual([false, true])
})

test('keys that were given for test payments are asked for anew when these become live', () => {
  const stored = typed(STRIPE, { stripe_publishable_key: MASKED_SECRET, stripe_secret_key: MASKED_SECRET })
  const newKeys = { stripe_publishable_key: 'pk_live_1', stripe_secret_key: 'sk_live_1' }
  const asked = (form: PaymentSettingsForm, known = stored) => hasTestKeys(form, known, 'stripe')
  // In order: a test environment needs no live keys; typed keys beginning with pk_test_ or
  // sk_test_ don't do for live; masked keys don't either, as the known settings still say test;
  // new keys beginning with pk_live_ and sk_live_ do.
  expect(
    [stored, live(STRIPE), live(stored), live(typed(stored, newKeys))].map((form) => asked(form)),
  ).toEqual([false, true, true, false])
  // Here the known settings are live already, so the masks stand for keys stored under live and
  // nothing is asked for.
  expect(asked(live(stored), live(stored))).toBe(false)
})
