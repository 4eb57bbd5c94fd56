import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { newId } from '@/foundation/runtime/new-id'
import {
  isLinkMethod,
  PAYMENT_CREDENTIAL_NAMES,
  PAYMENT_CREDENTIALS,
  PAYMENT_METHOD_IDS,
  PAYMENT_PROVIDERS,
  valuesFor,
} from '@/services/payments/payment-methods'
import { signatureOf } from '../../../backend/server/payments/signature.ts'
import { storeSecret } from '../../../backend/server/vault.ts'
import { actAs, openTestApp } from '../../../backend/testing/app-client.ts'
import type { TestBackend } from '../../../backend/testing/backend.ts'
import { moveClock, runJobs } from '../../../backend/testing/jobs.ts'
import { openProviders, type Providers, TILL_NUMBER } from '../../../backend/testing/providers.ts'
import { addEmployee, openShop, type Shop } from '../../../backend/testing/shops.ts'
import { openStandIn } from '../../../backend/testing/stand-in.ts'
import type { PaymentLinkRequest } from './payment-links.ts'

let backend: TestBackend
let providers: Providers
let shop: Shop
let cashier: string
let links: typeof import('./payment-links.ts')
let mpesa: typeof import('./mpesa.ts')
let till: typeof import('./till-payments.ts')
let settings: typeof import('../settings/payment-settings.ts')
let store: typeof import('../settings/store-settings-service.ts')
let edge: typeof import('@/foundation/backend/edge-functions')

beforeAll(async () => {
  backend = await openTestApp()
  providers = await openProviders()
  const { url } = providers
  backend.settings.providerUrls = valuesFor(PAYMENT_PROVIDERS, () => url)
  vi.stubGlobal('location', { origin: 'http://merovant.test' })
  shop = await openShop(backend, 'Corner')
  await backend.database.query(`select app.provision_store($1, 'retail')`, [shop.id])
  cashier = await addEmployee(backend, shop, 'cashier')
  await backend.database.query(
    `insert into store_currencies (store_id, currency_code, exchange_rate, is_default) values ($1, 'KES', 130, true), ($1, 'USD', 1, false)`,
    [shop.id],
  )
  links = await import('./payment-links.ts')
  mpesa = await import('./mpesa.ts')
  till = await import('./till-payments.ts')
  settings = await import('../settings/payment-settings.ts')
  store = await import('../settings/store-settings-service.ts')
  edge = await import('@/foundation/backend/edge-functions')
})
afterAll(async () => {
  await providers.close()
  await backend.close()
})
beforeEach(() => {
  actAs(backend, cashier)
  vi.spyOn(console, 'error').mockImplementation(() => {})
})

const ask = (method: string, amount = 130): PaymentLinkRequest => ({
  storeId: shop.id,
  checkoutKey: crypto.randomUUID(),
  method,
  amount,
  email: 'ada@mail.example',
  customerId: 'walkin',
  currency: { code: 'KES', symbol: 'KSh' },
})

/** Enters the credentials as the payment settings do. */
async function configure() {
  actAs(backend, shop.token)
  const references: Record<string, string | undefined> = {}
  for (const name of PAYMENT_CREDENTIAL_NAMES) {
    references[`${name}_vault_id`] = await settings.encryptPaymentCredential(
      shop.id,
      `${name} value`,
      `${name}_${shop.id}`,
      PAYMENT_CREDENTIALS[name].provider,
    )
  }
  await store.updatePaymentSettings(shop.id, {
    ...references,
    paypal_default_currency: 'USD',
    mpesa_business_number: '600100',
    mpesa_c2b_validation_enabled: true,
  })
  actAs(backend, cashier)
}

test('without keys a payment is refused with an error that names the missing one', async () => {
  const failure = await links.openPaymentLink(ask('paystack')).catch((error: unknown) => error)
  expect(failure).toMatchObject({ message: 'Failed to initialize Paystack transaction' })
  expect(edge.getEdgeErrorMessage(failure, '')).toMatch(/Paystack is not set up .* secret key is missing/)
})

test('credentials are kept encrypted, and only by those who manage the settings', async () => {
  await expect(
    settings.encryptPaymentCredential(shop.id, 'x', `paypal_secret_${shop.id}`, 'paypal'),
  ).rejects.toThrow('Failed to encrypt paypal credential: You may not do this in this store.')
  await configure()
  const storedSecrets = await backend.database.query<{ secret: string }>('select secret from app.secrets')
  expect(storedSecrets).toHaveLength(PAYMENT_CREDENTIAL_NAMES.length)
  expect(JSON.stringify(storedSecrets)).not.toContain('value')
})

test.each(PAYMENT_METHOD_IDS.filter(isLinkMethod))(
  '%s: a link is open until the customer pays, and the money is known then',
  async (method) => {
    const link = await links.openPaymentLink(ask(method))
    const [reference = '', payment] = [...providers.payments].at(-1) ?? []
    // Some count in cents, and PayPal charges dollars here.
    const charged = method === 'paypal' ? ['1 USD'] : ['130 KES', '13000 KES']
    expect(charged).toContain(`${payment?.amount} ${payment?.currency.toUpperCase()}`)
    expect(link.url).toBe(`${providers.url}/pay/${reference}`)
    expect(await links.checkPaymentLink(shop.id, link)).toEqual({ state: 'pending' })
    await providers.settle(reference, 'paid')
    const paid = await links.checkPaymentLink(shop.id, link)
    expect(paid).toMatchObject({ state: 'paid', provider: method })
    // A later poll returns the same result.
    expect(await links.checkPaymentLink(shop.id, link)).toEqual(paid)
    expect(
      await backend.database.query(
        'select amount::float8 from app.payments where $1 in (reference, receipt) and paid_at is not null',
        ['reference' in paid ? paid.reference : null],
      ),
    ).toEqual([{ amount: 130 }])

    const second = await links.openPaymentLink(ask(method))
    await providers.settle([...providers.payments.keys()].at(-1) ?? '', 'refused')
    expect(await links.checkPaymentLink(shop.id, second)).toMatchObject({ state: 'refused' })
  },
)

test.each(PAYMENT_METHOD_IDS.filter(isLinkMethod))(
  '%s: a payment that a restored backup lacks is neither awaited for ever nor taken',
  async (method) => {
    const link = await links.openPaymentLink(ask(method))
    await backend.database.query('delete from app.payments where reference = $1', [link.id])
    await providers.settle(link.id, 'paid')
    expect(await links.checkPaymentLink(shop.id, link)).toEqual({
      state: 'refused',
      message: expect.stringContaining('refund it there'),
    })
    expect(providers.payments.get(link.id)?.isCaptured).toBeUndefined()
  },
)

test('the owner is mailed once that a provider refuses the shop’s keys, however many sales fail', async () => {
  const owner = 'owner@corner.example'
  await backend.database.query('update stores set email = $1 where id = $2', [owner, shop.id])
  const failNext = (status: number) => providers.failNext(Response.json({ message: 'No.' }, { status }))
  const attempts = [
    // What is wrong with one request is no outage, nor is a server that is down.
    [400, () => links.openPaymentLink(ask('paystack'))],
    [503, () => links.openPaymentLink(ask('paypal'))],
    [401, () => links.openPaymentLink(ask('stripe'))],
    [401, () => links.openPaymentLink(ask('stripe'))],
    [401, () => links.openPaymentLink(ask('paypal'))],
    [400, () => mpesa.sendMpesaPush(shop.id, '0712345678', 10, { checkoutKey: newId() })],
  ] as const
  for (const [status, attempt] of attempts) {
    failNext(status)
    await attempt().catch(() => {})
  }
  await runJobs(backend)
  expect(backend.mails.filter(({ to }) => to === owner).map(({ subject }) => subject)).toEqual(
    ['Stripe', 'PayPal', 'M-Pesa'].map((name) => `Payments are failing: ${name}`),
  )
})

const initialize = { action: 'initialize', reference: 'pos-paystack-1', email: 'ada@mail.example' }
const pages = { successUrl: 'http://merovant.test/paid', cancelUrl: 'http://merovant.test/left' }
test.each([
  ['paystack-pos', initialize, 'paystack-pos', { action: 'verify', reference: 'ID' }, 'success'],
  [
    'paypal-pos',
    { action: 'create', reference: 'r' },
    'paypal-pos',
    { action: 'capture', orderId: 'ID' },
    'COMPLETED',
  ],
  ['create-stripe-checkout-session', pages, 'check-stripe-session', { sessionId: 'ID' }, 'complete'],
])(
  'a till that was opened before an update is paid through %s',
  async (name, request, checker, check, paid) => {
    const sale = { storeId: shop.id, amount: 130, checkoutKey: crypto.randomUUID() }
    const answer = await edge.invokeEdgeFunction<Record<string, string>>(name, { ...sale, ...request })
    const id = [...providers.payments.keys()].at(-1) ?? ''
    expect(Object.values(answer)).toEqual(expect.arrayContaining([id, `${providers.url}/pay/${id}`]))
    await providers.settle(id, 'paid')
    const named = Object.fromEntries(
      Object.entries(check).map(([key, value]) => [key, value === 'ID' ? id : value]),
    )
    expect(await edge.invokeEdgeFunction(checker, { storeId: shop.id, ...named })).toMatchObject({
      status: paid,
    })
  },
)

test('a card that is declined when PayPal takes the money ends the wait, and the next one pays', async () => {
  const request = ask('paypal')
  const link = await links.openPaymentLink(request)
  Object.assign(providers.payments.get(link.id) ?? {}, { isDeclined: true })
  await providers.settle(link.id, 'paid')
  expect(await links.checkPaymentLink(shop.id, link)).toEqual({
    state: 'refused',
    message: expect.stringContaining('INSTRUMENT_DECLINED'),
  })
  const second = await links.openPaymentLink(request)
  await providers.settle(second.id, 'paid')
  expect(await links.checkPaymentLink(shop.id, second)).toMatchObject({ state: 'paid' })
})

test.each(['stripe', 'paystack'] as const)(
  '%s: a test key sells nothing while the till is set to live payments',
  async (method) => {
    const set = async (environment: 'test' | 'live', key: string) => {
      actAs(backend, shop.token)
      const name = `${method}_secret_key`
      await store.updatePaymentSettings(shop.id, {
        [`${method}_environment`]: environment,
        [`${name}_vault_id`]: await settings.encryptPaymentCredential(
          shop.id,
          key,
          `${name}_${shop.id}`,
          method,
        ),
      })
      actAs(backend, cashier)
    }
    await set('live', 'sk_test_1')
    const failure = await links.openPaymentLink(ask(method)).catch((error: unknown) => error)
    expect(edge.getEdgeErrorMessage(failure, '')).toMatch(/set to live payments.* secret key is a test key/)
    const alerts = await backend.database.query(
      `select record_id from transactional_notification_logs where store_id = $1 and trigger_key = 'provider_refused'`,
      [shop.id],
    )
    expect(alerts).toContainEqual({ record_id: { stripe: 'Stripe', paystack: 'Paystack' }[method] })
    for (const [environment, key] of [
      ['live', 'sk_live_1'],
      ['test', 'sk_test_1'],
    ] as const) {
      await set(environment, key)
      expect(await links.openPaymentLink(ask(method))).toMatchObject({ url: expect.any(String) })
    }
    await configure()
  },
)

test('asking after a PayPal order that was given up does not take the money', async () => {
  const link = await links.openPaymentLink(ask('paypal'))
  await providers.settle(link.id, 'paid')
  expect(await links.checkPaymentLink(shop.id, link, false)).toEqual({ state: 'pending' })
  expect(
    await backend.database.query('select paid_at from app.payments where reference = $1', [link.id]),
  ).toEqual([{ paid_at: null }])
})

test('a PayPal payment that is held for review is not called a failure, and pays once it is accepted', async () => {
  const link = await links.openPaymentLink(ask('paypal'))
  const payment = providers.payments.get(link.id)
  if (payment) payment.isHeld = true
  await providers.settle(link.id, 'paid')
  expect(await links.checkPaymentLink(shop.id, link)).toMatchObject({
    state: 'refused',
    isHeld: true,
    message: expect.stringMatching(/^The customer has paid, but PayPal holds the money/),
  })
  if (payment) payment.isHeld = false
  expect(await links.checkPaymentLink(shop.id, link, false)).toMatchObject({ state: 'paid' })
})

test('a held PayPal payment that is accepted when its till has long closed is offered to every till', async () => {
  const link = await links.openPaymentLink(ask('paypal'))
  const payment = providers.payments.get(link.id)
  if (payment) payment.isHeld = true
  await providers.settle(link.id, 'paid')
  await links.checkPaymentLink(shop.id, link)
  const pass = async (days: number) => {
    for (let hour = 0; hour < days * 24; hour += 6) {
      await moveClock(backend, '6 hours')
      await runJobs(backend)
    }
  }
  await pass(6)
  if (payment) payment.isHeld = false
  await pass(1.5)
  expect(await till.getTillPayments(shop.id, crypto.randomUUID())).toContainEqual(
    expect.objectContaining({ reference: `capture_${link.id}`, amount: 130 }),
  )
  expect(
    await backend.database.query(
      `select from transactional_notification_logs l join app.payments p on p.id::text = l.record_id
       where l.trigger_key = 'payment_unclaimed' and p.reference = $1`,
      [link.id],
    ),
  ).toHaveLength(1)
})

/** Answers in place of a merchant's own endpoint, which takes signed requests only. */
async function openEndpoint(answers: object[], heard: unknown[] = []): Promise<string> {
  const endpoint = await openStandIn({
    'POST /': ({ headers, text, json }) => {
      heard.push(json)
      const [, sentAt, signature] = headers['x-brellix-signature']?.match(/^t=(\d+),v1=(\w+)$/) ?? []
      const isSigned = signature === signatureOf(`${sentAt}.${text}`, 'signing')
      return isSigned ? answers.shift() : new Response(null, { status: 401 })
    },
  })
  onTestFinished(endpoint.close)
  return endpoint.httpsUrl
}

async function install(provides: string, endpoint: string): Promise<void> {
  await backend.database.query(
    `with extension as (
       insert into merchant_extensions (store_id, name, enabled, tier, kind, execution, is_sync, endpoint_url, endpoint_secret_vault_id, provides)
       values ($1, 'Our Own!', true, 'function', 'payment_adapter', 'remote', true, $2, $3, $4) returning id)
     insert into store_provider_selection (store_id, interface, extension_id) select $1, $4, id from extension`,
    [shop.id, endpoint, await storeSecret(backend, 'endpoint_signing', 'signing'), provides],
  )
}

test('a merchant’s own payment provider is asked at its endpoint', async () => {
  const { getCustomPaymentProviders } = await import('./custom-providers.ts')
  const answers = [
    { redirect_url: 'https://pay.example/1' },
    { status: 'pending' },
    { status: 'Paid', amount: 1 },
    { status: 'Paid' },
  ]
  await install('PaymentProvider', await openEndpoint(answers))
  expect(await getCustomPaymentProviders(shop.id)).toEqual([{ id: 'our_own', name: 'Our Own!' }])
  const link = await links.openPaymentLink(ask('our_own'))
  expect(link.url).toBe('https://pay.example/1')
  expect(await links.checkPaymentLink(shop.id, link)).toEqual({ state: 'pending' })
  expect(await links.checkPaymentLink(shop.id, link)).toEqual({ state: 'short' })
  expect(await links.checkPaymentLink(shop.id, link)).toMatchObject({ state: 'paid', provider: 'our_own' })
  await expect(links.openPaymentLink(ask('another'))).rejects.toThrow(
    'This payment provider is not available',
  )

  await backend.database.query(`update merchant_extensions set endpoint_url = 'https://169.254.169.254/'`)
  const failure = await links.openPaymentLink(ask('our_own')).catch((error: unknown) => error)
  expect(edge.getEdgeErrorMessage(failure, '')).toMatch(/must be on the public internet/)
})

test('money is found that came after trouble at the merchant’s own provider, and after it was replaced', async () => {
  const down = Array.from({ length: 12 }, () => new Response(null, { status: 503 }))
  await backend.database.query('delete from merchant_extensions')
  await install(
    'PaymentProvider',
    await openEndpoint([
      { redirect_url: 'https://pay.example/2' },
      ...down,
      { status: 'pending' },
      { status: 'paid' },
    ]),
  )
  const link = await links.openPaymentLink(ask('our_own'))
  for (const _ of down) await expect(links.checkPaymentLink(shop.id, link)).rejects.toThrow()
  expect(await links.checkPaymentLink(shop.id, link)).toEqual({ state: 'pending' })
  expect(await backend.database.query('select enabled from merchant_extensions')).toEqual([{ enabled: true }])

  await backend.database.query('delete from store_provider_selection')
  await backend.database.query('update merchant_extensions set enabled = false')
  expect(await links.checkPaymentLink(shop.id, link)).toMatchObject({ state: 'paid', provider: 'our_own' })
  await expect(links.openPaymentLink(ask('our_own'))).rejects.toThrow('not available')
})

test('a payment in the app of an agency is found after the store has left it', async () => {
  const { query } = backend.database
  await query('delete from merchant_extensions')
  const [app] = await query<{ id: string }>(
    `with a as (insert into agencies (name, slug, status) values ('Pay', 'pay', 'active') returning id),
       c as (insert into agency_clients (agency_id, store_id, name) select id, $1, 'Till' from a)
     insert into agency_extensions (agency_id, name, kind, execution, provides, endpoint_url, endpoint_secret_vault_id)
     select id, 'Agency Pay', 'payment_adapter', 'remote', 'PaymentProvider', $2, $3 from a returning id`,
    [
      shop.id,
      await openEndpoint([
        { redirect_url: 'https://pay.example/3' },
        { status: 'pending' },
        { status: 'paid' },
      ]),
      await storeSecret(backend, 'agency_signing', 'signing'),
    ],
  )
  await query('select app.install_agency_app($1, $2)', [shop.id, app?.id])
  const link = await links.openPaymentLink(ask('agency_pay'))
  await query(`update agency_clients set status = 'archived', store_id = null where store_id = $1`, [shop.id])
  expect(await links.checkPaymentLink(shop.id, link)).toEqual({ state: 'pending' })
  expect(await links.checkPaymentLink(shop.id, link)).toMatchObject({ state: 'paid' })
  await expect(links.openPaymentLink(ask('agency_pay'))).rejects.toThrow('not available')
})

test('no cashier switches the merchant’s own provider off by payments that it refuses', async () => {
  await backend.database.query('delete from merchant_extensions')
  const refusals = Array.from({ length: 11 }, () => new Response(null, { status: 400 }))
  await install(
    'PaymentProvider',
    await openEndpoint([...refusals, { redirect_url: 'https://pay.example/6' }]),
  )
  for (const _ of refusals) await expect(links.openPaymentLink(ask('our_own'))).rejects.toThrow()
  expect(await links.openPaymentLink(ask('our_own'))).toMatchObject({ url: 'https://pay.example/6' })
})

test('a merchant’s own provider can’t give two payments one reference', async () => {
  await backend.database.query('delete from merchant_extensions')
  const answer = { redirect_url: 'https://pay.example/3', reference: 'SAME' }
  await install('PaymentProvider', await openEndpoint([answer, answer, { status: 'paid' }]))
  const first = await links.openPaymentLink(ask('our_own'))
  const second = await links.openPaymentLink(ask('our_own')).catch((error: unknown) => error)
  expect(edge.getEdgeErrorMessage(second, '')).toMatch(/reference of an earlier one, SAME/)
  expect(await links.checkPaymentLink(shop.id, first)).toMatchObject({ state: 'paid', reference: 'SAME' })
})

test('a checkout that asks a merchant’s own provider again loses neither the first page nor its name', async () => {
  await backend.database.query('delete from merchant_extensions')
  const page = (number: number) => ({
    redirect_url: `https://pay.example/${number}`,
    reference: `PAGE-${number}`,
  })
  const answers = [
    page(1),
    { status: 'pending' },
    page(2),
    { status: 'pending' },
    page(3),
    { status: 'paid' },
  ]
  const heard: { type: string; data: { reference: string } }[] = []
  await install('PaymentProvider', await openEndpoint(answers, heard))
  const request = ask('our_own')
  const first = await links.openPaymentLink(request)
  for (const number of [2, 3])
    expect(await links.openPaymentLink(request)).toMatchObject({ url: `https://pay.example/${number}` })
  const [asked, , repeated] = heard.map(({ data }) => data.reference)
  expect(repeated).toBe(asked)
  expect(await links.checkPaymentLink(shop.id, first)).toMatchObject({ state: 'paid', reference: 'PAGE-1' })
})

test('a till can’t have the merchant’s own provider charge the same number of a cheaper currency', async () => {
  await backend.database.query('delete from merchant_extensions')
  const heard: unknown[] = []
  await install('PaymentProvider', await openEndpoint([{ redirect_url: 'https://pay.example/5' }], heard))
  await links.openPaymentLink({ ...ask('our_own'), currency: { code: 'VND', symbol: 'KSh' } })
  expect(heard).toMatchObject([{ data: { amount: 130, currency: { code: 'KES', symbol: 'KSh' } } }])
})

test('what the merchant’s own provider was paid for something else pays nothing at the till', async () => {
  await backend.database.query('delete from merchant_extensions')
  const heard: { data: { reference: string } }[] = []
  const answers = [new Response(null, { status: 409 }), { status: 'paid' }, { status: 'paid', amount: null }]
  await install('PaymentProvider', await openEndpoint(answers, heard))
  const body = { storeId: shop.id, provider: 'our_own', amount: 130, reference: 'WEB-1' }
  const call = (action: string, reference = 'WEB-1') =>
    edge.invokeEdgeFunction('custom-provider-pos', { ...body, action, reference })
  await expect(call('initialize')).rejects.toThrow()
  expect(await call('status')).toMatchObject({ output: { status: 'partial' } })
  // The till's own payment counts, also if the provider leaves the amount empty.
  expect(await call('status', heard[0]?.data.reference)).toMatchObject({ output: { status: 'paid' } })
})

test('what the store’s accounts have taken elsewhere pays nothing at the till', async () => {
  const webSales = { stripe: 13_000, paystack: 13_000, paypal: 130, mpesa_api: 1 }
  for (const [provider, amount] of Object.entries(webSales)) {
    const reference = `web_${provider}`
    providers.payments.set(reference, { state: 'paid', amount, currency: 'KES', isCaptured: true })
    const body = { action: 'initialize', storeId: shop.id, provider, amount: 130, reference }
    expect(await edge.invokeEdgeFunction('custom-provider-pos', body)).toMatchObject({ resolved: false })
  }
  await moveClock(backend, '11 minutes')
  await runJobs(backend)
  expect(
    await backend.database.query(`select from app.received_payments where requested_as like 'web%'`),
  ).toEqual([])
})

test('a campaign goes to the marketing provider, for those who agreed to it', async () => {
  const { createCampaign, sendCampaign, updateCampaign } = await import('../marketing/campaigns-service.ts')
  actAs(backend, shop.token)
  const { id } = await createCampaign(
    {
      id: newId(),
      name: 'Week',
      start_date: '2020-01-01',
      end_date: '2999-12-31',
      status: 'draft',
      channels: ['email'],
    },
    shop.id,
  )
  const sent = async () => (await sendCampaign(id, shop.id, newId())).reason
  expect(await sent()).toMatch(/^Only a campaign that is active/)
  await updateCampaign(id, { status: 'active' }, shop.id)
  expect(await sent()).toMatch(/^No marketing provider is connected/)
  const heard: { id: string }[] = []
  const answers = [new Response(null, { status: 500 }), {}, { dispatched: false }]
  await install('MarketingProvider', await openEndpoint(answers, heard))
  expect(await sent()).toMatch(/^None of your customers/)
  await backend.database.query(
    `insert into newsletter_subscribers (store_id, email) values ($1, 'ada@mail.example')`,
    [shop.id],
  )
  const key = newId()
  await expect(sendCampaign(id, shop.id, key)).rejects.toThrow('may have gone out all the same')
  for (const _ of ['first', 'repeated'])
    expect(await sendCampaign(id, shop.id, key)).toEqual({ dispatched: true, channels: ['email'] })
  expect(heard.map((event) => event.id)).toEqual([key, key])
  await expect(sendCampaign(shop.id, shop.id, newId())).rejects.toThrow('This campaign was not found.')
})

test('a payment smaller than asked for is kept with what has come', async () => {
  const request = ask('paystack')
  const link = await links.openPaymentLink(request)
  const [reference = '', payment] = [...providers.payments].at(-1) ?? []
  if (payment) payment.amount = 10_000
  await providers.settle(reference, 'paid')
  expect(await links.checkPaymentLink(shop.id, link)).toEqual({ state: 'short' })
  expect(await till.getTillPayments(shop.id, request.checkoutKey)).toContainEqual(
    expect.objectContaining({ reference, amount: 100, is_own: true }),
  )
})

test('a currency without cents is charged in whole units that cover the sale', async () => {
  actAs(backend, shop.token)
  await backend.database.query(
    `insert into store_currencies (store_id, currency_code, exchange_rate, is_default) values ($1, 'JPY', 150, false)`,
    [shop.id],
  )
  await store.updatePaymentSettings(shop.id, {
    stripe_default_currency: 'JPY',
    paypal_default_currency: 'JPY',
  })
  actAs(backend, cashier)
  for (const method of ['stripe', 'paypal']) {
    const link = await links.openPaymentLink(ask(method, 100))
    const [reference = '', payment] = [...providers.payments].at(-1) ?? []
    // 115.38 by the rate.
    expect(payment?.amount).toBe(116)
    await providers.settle(reference, 'paid')
    expect(await links.checkPaymentLink(shop.id, link)).toMatchObject({ state: 'paid' })
  }
  actAs(backend, shop.token)
  await store.updatePaymentSettings(shop.id, { stripe_default_currency: null })
})

test('a push is paid or refused once M-Pesa has reported it to the address that it was given', async () => {
  for (const [state, outcome] of [
    ['paid', { state: 'paid', provider: 'mpesa_api', reference: expect.stringMatching(/^Rws_CO/) }],
    ['refused', { state: 'refused', message: 'Request cancelled by user' }],
  ] as const) {
    const before = providers.payments.size
    const key = crypto.randomUUID()
    const push = () => mpesa.sendMpesaPush(shop.id, '0712345678', 129.5, { checkoutKey: key })
    const { checkoutRequestID: id = '', paymentId = '' } = await push()
    const check = async () =>
      till.reportedOutcome(
        await till.getTillPayments(shop.id, key),
        { method: 'mpesa', id: paymentId, url: null },
        129.5,
      )
    // As after a lost response.
    expect(await push()).toMatchObject({ success: true, checkoutRequestID: id, paymentId })
    expect(providers.payments.size).toBe(before + 1)
    expect(providers.payments.get(id)).toMatchObject({ amount: 130 })
    expect(await check()).toEqual({ state: 'pending' })
    const forged = new URL(providers.payments.get(id)?.callback ?? '')
    forged.searchParams.set('token', 'guessed')
    expect((await backend.fetch(forged, { method: 'POST', body: '{}' })).status).toBe(403)
    for (const _ of ['reported', 'repeated']) await providers.settle(id, state, backend.fetch)
    expect(await check()).toMatchObject(outcome)
    // M-Pesa may find out later that the customer has paid after all.
    await providers.settle(id, 'paid', backend.fetch)
    expect(await check()).toMatchObject({ state: 'paid' })
  }
  expect(await mpesa.sendMpesaPush(shop.id, '12', 5)).toMatchObject({ success: false })
})

test('M-Pesa’s report of one push can’t be turned into one of another', async () => {
  const push = async () => {
    const key = crypto.randomUUID()
    const { checkoutRequestID: id = '' } = await mpesa.sendMpesaPush(shop.id, '0712345678', 129.5, {
      checkoutKey: key,
    })
    const callback = new URL(providers.payments.get(id)?.callback ?? '')
    return { key, id, callback }
  }
  const [seen, other, earlier] = [await push(), await push(), await push()]
  const isReceived = async ({ key }: typeof seen) =>
    (await till.getTillPayments(shop.id, key)).some(({ is_own, received_at }) => is_own && received_at)
  const report = async (url: URL, id: string) => {
    const stkCallback = { CheckoutRequestID: id, ResultCode: 0 }
    const answer = await backend.fetch(url, {
      method: 'POST',
      body: JSON.stringify({ Body: { stkCallback } }),
    })
    return answer.status
  }
  const renamed = new URL(seen.callback)
  renamed.searchParams.set('payment', other.callback.searchParams.get('payment') ?? '')
  expect(await report(renamed, other.id)).toBe(403)
  expect(await report(seen.callback, other.id)).toBe(200)
  expect([await isReceived(seen), await isReceived(other)]).toEqual([false, false])
  await providers.settle(other.id, 'paid', backend.fetch)
  expect(await isReceived(other)).toBe(true)

  // As a push was sent and recorded before its token was its own.
  const ofStore = new URL(earlier.callback)
  ofStore.searchParams.set('token', signatureOf(`mpesa-callback:${shop.id}`, backend.keys.secret))
  expect(await report(ofStore, earlier.id)).toBe(200)
  expect(await isReceived(earlier)).toBe(false)
  await backend.database.query('update app.payments set asked_as = null where reference = $1', [earlier.id])
  expect(await report(ofStore, seen.id)).toBe(200)
  expect([await isReceived(seen), await isReceived(earlier)]).toEqual([false, false])
  expect(await report(ofStore, earlier.id)).toBe(200)
  expect(await isReceived(earlier)).toBe(true)
})

test('a push whose report is lost is found by pressing again, and by the backend itself while the till waits', async () => {
  const lost: typeof fetch = async () => new Response()
  const key = crypto.randomUUID()
  const push = (checkoutKey: string) => mpesa.sendMpesaPush(shop.id, '0712345678', 131, { checkoutKey })
  const isReceived = async (checkoutKey: string) =>
    (await till.getTillPayments(shop.id, checkoutKey)).some(
      ({ is_own, received_at }) => is_own && received_at,
    )
  const { checkoutRequestID: id = '' } = await push(key)
  await push(key)
  expect(await isReceived(key)).toBe(false)
  await providers.settle(id, 'paid', lost)
  // The till has given up the wait, and the cashier asks for the money once more.
  await moveClock(backend, '4 minutes')
  expect(await push(key)).toMatchObject({ success: true, checkoutRequestID: id })
  expect(await isReceived(key)).toBe(true)

  const forgotten = crypto.randomUUID()
  const { checkoutRequestID = '' } = await push(forgotten)
  await moveClock(backend, '75 seconds')
  await runJobs(backend)
  expect(await isReceived(forgotten)).toBe(false)
  await providers.settle(checkoutRequestID, 'paid', lost)
  await moveClock(backend, '75 seconds')
  await runJobs(backend)
  expect(await isReceived(forgotten)).toBe(true)
})

test('a store with a till number can push as well', async () => {
  const numbered = (number: string) =>
    backend.database.query('update payment_settings set mpesa_business_number = $1', [number])
  await numbered(TILL_NUMBER)
  const before = providers.payments.size
  const answer = await mpesa.sendMpesaPush(shop.id, '0712345678', 10).finally(() => numbered('600100'))
  expect(answer).toMatchObject({ success: true })
  expect(providers.payments.size).toBe(before + 1)
})

test('payments to the store’s own number end the wait for them, or can be picked', async () => {
  const { validationUrl, confirmationUrl } = settings.getMpesaC2bCallbackUrls(shop.id)
  const report = async (url: string, TransID: string, TransAmount: string, MSISDN = '254700000001') => {
    const body = JSON.stringify({ TransID, TransAmount, MSISDN, BusinessShortCode: '600100' })
    return (await backend.fetch(url, { method: 'POST', body })).json()
  }
  expect(await report(confirmationUrl, 'T0', '5')).toMatchObject({ error: { code: 'forbidden' } })
  backend.settings.mpesaSenders = ['in-process']

  const [first, second, third] = [crypto.randomUUID(), crypto.randomUUID(), crypto.randomUUID()] as const
  const wait = (amount: number, key: string, phone = '') =>
    mpesa.createPendingC2bPayment(shop.id, amount, phone, 10, key)
  const seenBy = async (key: string) =>
    (await till.getTillPayments(shop.id, key))
      .filter(({ provider }) => provider === 'mpesa_c2b')
      .map(({ reference, is_own }) => (is_own ? `own ${reference}` : reference))
  await wait(50, first)
  expect(await report(validationUrl, 'T1', '50')).toMatchObject({ ResultCode: '0' })
  expect(await report(validationUrl, 'T1', '51')).toMatchObject({ ResultCode: 'C2B00013' })

  // Asked again, a checkout still waits for one payment, and another sum or payer is no rival.
  await wait(49.5, first)
  await wait(60, second)
  await wait(50, third, '0700000003')
  await report(confirmationUrl, 'T3', '50', '254700000003')
  await report(confirmationUrl, 'T1', '50')
  await report(confirmationUrl, 'T1', '50')
  expect(await Promise.all([first, second, third].map(seenBy))).toEqual([['own T1'], [], ['own T3']])

  // Two wait for the same: both cashiers see the payment, and one takes it.
  await wait(60, third)
  expect(await report(validationUrl, 'T4', '60')).toMatchObject({ ResultCode: '0' })
  await report(confirmationUrl, 'T4', '60')
  expect(await Promise.all([second, third].map(seenBy))).toEqual([['T4'], ['own T3', 'T4']])
  const [payment] = (await till.getTillPayments(shop.id, second)).filter(
    ({ reference }) => reference === 'T4',
  )
  const pick = (checkoutKey: string, putsBack = false) =>
    till.pickPayment(shop.id, { paymentId: payment?.id ?? '', checkoutKey, putsBack })
  await pick(third)
  await expect(pick(second)).rejects.toThrow('Another till has used this payment')
  await expect(pick(second, true)).rejects.toThrow('Another till has used this payment')

  // M-Pesa reports the payment of a push here as well.
  await wait(51, first)
  await mpesa.sendMpesaPush(shop.id, '0712345678', 51, { checkoutKey: second })
  await report(confirmationUrl, 'T5', '51')
  expect(await Promise.all([first, second].map(seenBy))).toEqual([['own T1', 'T5'], ['T5']])

  // It is reported only once, also while the database is away for a moment.
  const away = Object.assign(new Error('The database is away'), { code: '08006' })
  const lostQuery = vi.spyOn(backend.database, 'query').mockRejectedValueOnce(away)
  expect(await report(confirmationUrl, 'T9', '9')).toMatchObject({ ResultCode: '0' })
  lostQuery.mockRestore()
  expect(await till.getTillPayments(shop.id, crypto.randomUUID())).toContainEqual(
    expect.objectContaining({ reference: 'T9', amount: 9 }),
  )
})

/** M-Pesa reports a payment to the store's number, and hides part of the payer's. */
async function reportToNumber(TransID: string, TransAmount: string, MSISDN: string) {
  backend.settings.mpesaSenders = ['in-process']
  const body = JSON.stringify({ TransID, TransAmount, MSISDN, BusinessShortCode: '600100' })
  await backend.fetch(settings.getMpesaC2bCallbackUrls(shop.id).confirmationUrl, { method: 'POST', body })
}

const receivedBy = async (checkoutKey: string) =>
  (await till.getTillPayments(shop.id, checkoutKey)).filter(
    ({ is_own, received_at }) => is_own && received_at,
  )

test('a cashier sees who has paid to the store’s number, not whom the till waited for', async () => {
  const senderOf = async (number: string, payer: string) => {
    const key = newId()
    await mpesa.createPendingC2bPayment(shop.id, 71, '0712345678', 10, key)
    await reportToNumber(number, '71', payer)
    return (await receivedBy(key)).map(({ sender }) => sender)
  }
  expect(await senderOf('S1', '2547 ***** 126')).toEqual(['2547 ***** 126'])
  expect(await senderOf('S2', '2547 ***** 678')).toEqual(['0712345678'])
  expect(await senderOf('S3', 'c1a5298f939e87e8f962a5edfc206918')).toEqual(['0712345678'])
})

/** A push that the customer has paid, but whose own report is lost. */
async function pushUnreported(amount: number) {
  const key = newId()
  const { checkoutRequestID = '' } = await mpesa.sendMpesaPush(shop.id, '0712345678', amount, {
    checkoutKey: key,
  })
  await providers.settle(checkoutRequestID, 'paid', async () => new Response())
  return key
}

async function askMpesa() {
  await moveClock(backend, '75 seconds')
  await runJobs(backend)
}

test.each([
  ['another customer’s', '2547 ***** 126', 1],
  ['maybe its own', '2547 ***** 678', 0],
  ['anybody’s', 'c1a5298f939e87e8f962a5edfc206918', 0],
])('a push that M-Pesa calls paid counts beside %s payment to the number', async (_, payer, count) => {
  const amount = 72 + payer.length + count
  const key = await pushUnreported(amount)
  await reportToNumber(`P${amount}`, String(amount), payer)
  await askMpesa()
  expect(await receivedBy(key)).toHaveLength(count)
})

test('the late report of a push that was found paid brings its number, and nothing to another till', async () => {
  const key = await pushUnreported(73)
  await askMpesa()
  const other = newId()
  await mpesa.createPendingC2bPayment(shop.id, 73, '', 10, other)
  await reportToNumber('L1', '73', '2547 ***** 678')
  expect(await receivedBy(key)).toEqual([expect.objectContaining({ reference: 'L1', amount: 73 })])
  expect(await receivedBy(other)).toEqual([])
  // What comes next is another payment.
  await reportToNumber('L2', '73', '2547 ***** 678')
  expect(await receivedBy(other)).toEqual([expect.objectContaining({ reference: 'L2' })])
})

test('a report that comes before that of the customer’s next push is not taken for the last one’s', async () => {
  const key = await pushUnreported(79)
  await askMpesa()
  await mpesa.sendMpesaPush(shop.id, '0712345678', 79, { checkoutKey: newId() })
  await reportToNumber('N1', '79', '2547 ***** 678')
  expect(await receivedBy(key)).toEqual([expect.not.objectContaining({ reference: 'N1' })])
})

function send(name: string, body: object, sign: (text: string) => Record<string, string>) {
  const text = JSON.stringify(body)
  const url = `http://merovant.test/functions/v1/webhooks-${name}-merchant`
  return backend.fetch(url, { method: 'POST', body: text, headers: sign(text) })
}
const signedByPaystack = (secret: string) => (text: string) => ({
  'x-paystack-signature': signatureOf(text, secret, 'sha512'),
})
const signedByStripe = (sentAt: number) => (text: string) => ({
  'stripe-signature': `t=${sentAt},v1=${signatureOf(`${sentAt}.${text}`, 'stripe_webhook_secret value')}`,
})

test.each(['paystack', 'stripe'])(
  '%s: a till’s payment that a restored backup lacks is offered to all tills once it is reported',
  async (method) => {
    const link = await links.openPaymentLink(ask(method))
    await providers.settle(link.id, 'paid')
    const { metadata } = providers.payments.get(link.id) ?? {}
    await backend.database.query('delete from app.payments where reference = $1', [link.id])
    const report = (reference: string, notes: object | undefined) =>
      method === 'stripe'
        ? send(
            method,
            {
              type: 'checkout.session.completed',
              data: {
                object: {
                  id: reference,
                  status: 'complete',
                  payment_status: 'paid',
                  amount_total: 100,
                  currency: 'usd',
                  metadata: { store_id: shop.id, ...notes },
                },
              },
            },
            signedByStripe(Math.floor(Date.now() / 1000)),
          )
        : send(
            method,
            {
              event: 'charge.success',
              data: { reference, amount: 100, currency: 'USD', metadata: { store_id: shop.id } },
            },
            signedByPaystack('paystack_secret_key value'),
          )
    const offered = async () =>
      (await till.getTillPayments(shop.id, crypto.randomUUID())).filter(({ provider }) => provider === method)
    const before = await offered()
    // The merchant's own business, such as the page that tries the keys.
    expect((await report('other', undefined)).status).toBe(200)
    expect(await offered()).toEqual(before)

    for (let time = 0; time < 2; time++) expect((await report(link.id, metadata)).status).toBe(200)
    expect(await offered()).toEqual([expect.objectContaining({ reference: link.id, amount: 130 }), ...before])
  },
)

test('webhooks count only with the signature of the store that they name', async () => {
  const paid = async (reference: string) =>
    (
      await backend.database.query('select from app.payments where reference = $1 and paid_at is not null', [
        reference,
      ])
    ).length
  const latest = () => [...providers.payments.keys()].at(-1) ?? ''

  await links.openPaymentLink(ask('paystack'))
  const charge = {
    event: 'charge.success',
    data: { reference: latest(), amount: 13_000, currency: 'KES', metadata: { store_id: shop.id } },
  }
  expect((await send('paystack', charge, signedByPaystack('wrong'))).status).toBe(401)
  expect(await paid(latest())).toBe(0)
  expect((await send('paystack', charge, signedByPaystack('paystack_secret_key value'))).status).toBe(200)
  expect(await paid(latest())).toBe(1)

  await links.openPaymentLink(ask('stripe'))
  const session = {
    id: latest(),
    status: 'complete',
    payment_status: 'paid',
    amount_total: 13_000,
    currency: 'kes',
  }
  const event = {
    type: 'checkout.session.completed',
    data: { object: { ...session, metadata: { store_id: shop.id } } },
  }
  const now = Math.floor(Date.now() / 1000)
  expect((await send('stripe', event, signedByStripe(now - 3600))).status).toBe(401)

  // What else happens in the merchant's account is acknowledged, and pays nothing.
  for (const metadata of [undefined, '', { store_id: '17' }, { store_id: crypto.randomUUID() }]) {
    const other = { ...event, data: { object: { ...session, metadata } } }
    expect((await send('stripe', other, signedByStripe(now))).status).toBe(200)
    const transfer = { event: 'transfer.success', data: { reference: 'other', metadata } }
    expect((await send('paystack', transfer, signedByPaystack('paystack_secret_key value'))).status).toBe(200)
  }
  expect(await paid(latest())).toBe(0)

  expect((await send('stripe', event, signedByStripe(now))).status).toBe(200)
  expect(await paid(latest())).toBe(1)
})
