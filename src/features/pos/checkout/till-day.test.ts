import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { storeSecret } from '../../../../backend/server/vault.ts'
import { actAs, openTestApp } from '../../../../backend/testing/app-client.ts'
import type { TestBackend } from '../../../../backend/testing/backend.ts'
import { moveClock, runJobs } from '../../../../backend/testing/jobs.ts'
import { openProviders, type Providers } from '../../../../backend/testing/providers.ts'
import { addEmployee, openShop, type Shop } from '../../../../backend/testing/shops.ts'
import { openStandIn, type StandIn } from '../../../../backend/testing/stand-in.ts'

// Every sale of the day comes to the same, so that no amount tells one payment from another.
const PRICE = 1580
const NUMBER = '600100'
/**
 * Each name is the start of a payment_settings column: beforeAll adds _vault_id to it and stores
 * the id of the vaulted secret there.
 */
const SECRETS = [
  'stripe_secret_key',
  'paypal_client_id',
  'paypal_secret',
  'paystack_secret_key',
  'mpesa_api_key',
  'mpesa_api_secret',
  'mpesa_passkey',
]

/**
 * Filled by beforeAll and shared by all the workers, which therefore sell the same item in the
 * same shop.
 */
let backend: TestBackend
let providers: Providers
let ownProvider: StandIn
let shop: Shop
let item: { variant_id: string }
/** What the merchant's own provider has taken, by reference. */
const ownPayments = new Map<string, boolean>()
/** What customers have paid to the store's own number, by transaction. */
const toNumber = new Map<string, number>()

/**
 * The modules are imported when this is called, at the end of beforeAll, so whatever they read
 * while loading finds the stubbed location and the open backend.
 */
const load = async () => ({
  ...(await import('./payment-watch.ts')),
  ...(await import('@/services/checkout/payment-links')),
  ...(await import('@/services/checkout/mpesa')),
  ...(await import('@/services/checkout/till-payments')),
  ...(await import('@/services/checkout/tenders')),
  ...(await import('@/services/checkout/totals-service')),
  ...(await import('@/services/checkout/sale-commit')),
  ...(await import('@/foundation/backend/backend-client')),
})
let app: Awaited<ReturnType<typeof load>>

beforeAll(async () => {
  backend = await openTestApp()
  providers = await openProviders()
  const { url } = providers
  backend.settings.providerUrls = { stripe: url, paypal: url, paystack: url, mpesa: url }
  backend.settings.mpesaSenders = ['in-process']
  vi.stubGlobal('location', { origin: 'http://merovant.test' })
  // Starting a payment notes its reference as unpaid; a later request about it answers paid once
  // pay has set the entry to true.
  ownProvider = await openStandIn({
    'POST /': ({ json }) => {
      const { type, data } = json as { type: string; data: { reference: string } }
      if (type === 'payment.initialize') ownPayments.set(data.reference, false)
      const redirect_url = type === 'payment.initialize' ? 'https://pay.example/1' : null
      return { redirect_url, status: ownPayments.get(data.reference) ? 'paid' : 'pending' }
    },
  })

  shop = await openShop(backend, 'Corner')
  const query = <Row>(sql: string, ...values: unknown[]) =>
    backend.database.query<Row>(sql, [shop.id, ...values])
  // The plain updates below change only rows that already exist, so the store is provisioned
  // first.
  await query(`select app.provision_store($1, 'retail')`)
  await query(`update stores set currency = 'KES' where id = $1`)
  // Without tax one lamp comes to exactly PRICE, which the scripts and the closing sums count on.
  await query(`update tax_settings set default_tax_rate = 0 where store_id = $1`)
  await query(
    `insert into payment_settings (store_id, mpesa_business_number) values ($1, $2)
     on conflict (store_id) do update set mpesa_business_number = $2`,
    NUMBER,
  )
  // These updates rely on the payment_settings row that the upsert above has made sure of.
  for (const name of SECRETS) {
    await query(
      `update payment_settings set ${name}_vault_id = $2 where store_id = $1`,
      await storeSecret(backend, name, 'secret'),
    )
  }
  // The selection needs the id of the new extension, so both rows are written in one statement.
  await query(
    `with extension as (
       insert into merchant_extensions (store_id, name, enabled, tier, kind, execution, is_sync, endpoint_url, endpoint_secret_vault_id)
       values ($1, 'Own', true, 'function', 'payment_adapter', 'remote', true, $2, $3) returning id)
     insert into store_provider_selection (store_id, interface, extension_id) select $1, 'PaymentProvider', id from extension`,
    ownProvider.httpsUrl,
    await storeSecret(backend, 'endpoint_signing', 'signing'),
  )
  // The scripts sell 40 lamps in all, one to a sale, so a stock of 1000 can't run out and refuse
  // one.
  const [variant] = await query<{ variant_id: string }>(
    `with product as (insert into products (store_id, name) values ($1, 'Lamp') returning id),
       variant as (insert into product_variants (store_id, product_id, sku, price) select $1, id, 'LAMP', $2 from product returning id)
     insert into inventory_tracking (store_id, variant_id, stock) select $1, id, 1000 from variant returning variant_id`,
    PRICE,
  )
  if (!variant) throw new Error('the lamp was not stored')
  item = variant
  actAs(backend, await addEmployee(backend, shop, 'cashier'))
  app = await load()
})
afterAll(async () => {
  await ownProvider.close()
  await providers.close()
  await backend.close()
})

/**
 * Besides making numbers unique, the count decides in pay which of two reports of a push comes
 * first.
 */
let phones = 0
/**
 * Pads the count to five digits: the first customer gets 254700000001.
 */
function newPhone(): string {
  phones += 1
  return `2547000${String(phones).padStart(5, '0')}`
}

/** One customer at a till, with what the cashier and the customer do there. */
async function serve() {
  // This key ties together the customer's requests, waits and picked payments, also across a
  // second attempt at paying.
  const checkoutKey = crypto.randomUUID()
  const phone = newPhone()
  const { data } = await app.backendClient
    .from('inventory_view')
    .select('*')
    .eq('variant_id', item.variant_id)
    .single()
    .throwOnError()
  const cart = [{ ...data, quantity: 1 }]
  const offers = { appliedPromotions: [], appliedCampaigns: [], automationRule: null, giftCard: null }
  const request = { storeId: shop.id, checkoutKey, cart, offers, storeCountry: 'Kenya', automaticTax: null }
  const computed = await app.refreshCheckoutTotals(request)
  const figures = { checkoutKey, ...computed, taxRate: 0, offers, freeItems: [] }
  // Builds the sale for a method with no payment reference yet; finish and findByPhone put the
  // payment into the details just before committing.
  const saleBy = (method: string) => ({
    cart,
    customerId: 'walkin',
    details: app.buildPaymentDetails(
      { method, cashAmount: String(PRICE), phoneNumber: phone },
      { provider: method, reference: null },
      figures,
    ),
  })
  const actor = { createdBy: null, processedByName: null, userStoreRole: null }
  const commit = ({ details }: ReturnType<typeof saleBy>) =>
    app.createPosSale(shop.id, cart, details.method, details, null, actor)
  const known = () => app.getTillPayments(shop.id, checkoutKey)

  return {
    phone,
    /** Shows a link or sends a prompt; answers what the customer can pay, and the till's wait for it. */
    async ask(method: string, amount = PRICE, to = phone) {
      const asked =
        method === 'mpesa'
          ? {
              method,
              id: (await app.sendMpesaPush(shop.id, to, amount, { checkoutKey })).paymentId ?? '',
              url: null,
            }
          : await app.openPaymentLink({
              storeId: shop.id,
              checkoutKey,
              method,
              amount,
              email: 'ada@mail.example',
              customerId: 'walkin',
              currency: { code: 'KES', symbol: 'KSh' },
            })
      // A push is stored under the provider's own reference, so it is found by the request's id
      // inside its callback address. Links have no such prompt and are known by the id itself.
      const prompts = [...providers.payments].filter(([, { callback }]) => callback?.includes(asked.id))
      expect(prompts.length, 'one prompt for one request').toBe(method === 'mpesa' ? 1 : 0)
      return { asked, sale: saleBy(method), reference: prompts[0]?.[0] ?? asked.id }
    },
    /** The till polls until the money is there, and the sale is committed with it. */
    async finish(payment: {
      asked: Parameters<typeof app.askAfter>[1]['asked']
      sale: ReturnType<typeof saleBy>
    }) {
      const outcome = await app.askAfter(shop.id, payment, true)
      // Anything but a full payment, such as pending or short, goes back to the script and commits
      // nothing, so finish can be called again.
      if (outcome?.state !== 'paid') return outcome?.state
      await commit({ ...payment.sale, details: app.withPayment(payment.sale.details, outcome) })
      return 'sold'
    },
    giveUp: (payment?: { asked: Parameters<typeof app.askAfter>[1]['asked'] }, leaves = false) =>
      app.stopPaymentWait(shop.id, checkoutKey, { asked: payment?.asked, leaves }),
    payCash: () => commit(saleBy('cash')),
    waitForNumber: (amount = PRICE) => app.createPendingC2bPayment(shop.id, amount, null, 10, checkoutKey),
    /** The cashier compares the senders with the customer's phone. */
    async findByPhone() {
      // Only payments whose mark is wrong are touched. One from this phone that isn't the sale's
      // own is picked; one that is its own but came from another phone is put back.
      for (const payment of await known()) {
        if (payment.is_own !== (payment.sender === phone))
          await app.pickPayment(shop.id, {
            paymentId: payment.id,
            checkoutKey,
            putsBack: payment.is_own,
          })
      }
      // Read again, because the picks above have changed which payments count for this sale.
      const received = app.receivedOf(await known())
      const main = app.mainPayment(received)
      // Too little money commits nothing and answers the sum so far: 1500 at first, and after
      // another 80 the full 1580.
      if (!main || app.sumOf(received) < PRICE) return app.sumOf(received)
      const sale = saleBy('mpesa_c2b')
      await commit({ ...sale, details: app.withPayment(sale.details, app.confirmationOf(main)) })
      return 'sold'
    },
  }
}

/** Pays a link or a prompt, unless it is closed. */
async function pay(reference: string): Promise<void> {
  if (ownPayments.has(reference)) ownPayments.set(reference, true)
  // A link or prompt that was cancelled in time takes no money, so the scripts may try to pay it
  // all the same.
  if (providers.payments.get(reference)?.state !== 'open') return
  // M-Pesa reports a push to the store's number as well, and sometimes first.
  const push = providers.payments.get(reference)
  // The second report bears the receipt R plus the reference and no sender. It isn't noted in
  // toNumber, so the closing comparison fails if the backend books the push twice.
  if (push?.callback && phones % 2) await payToNumber(`R${reference}`, push.amount, null)
  await providers.settle(reference, 'paid', backend.fetch)
  if (push?.callback && !(phones % 2)) await payToNumber(`R${reference}`, push.amount, null)
}

async function payToNumber(TransID: string, amount: number, MSISDN: string | null): Promise<void> {
  const url = `http://merovant.test/functions/v1/mpesa-c2b-callback?store_id=${shop.id}&type=confirmation`
  const body = JSON.stringify({ TransID, TransAmount: amount, MSISDN, BusinessShortCode: NUMBER })
  expect((await backend.fetch(url, { method: 'POST', body })).status).toBe(200)
}
async function payNumber(phone: string, amount = PRICE): Promise<void> {
  // The number is taken and noted before anything is awaited, so two tills paying at once can't
  // get the same one.
  const transaction = `Q${toNumber.size}`
  toNumber.set(transaction, amount)
  await payToNumber(transaction, amount, phone)
}

/** What customers do in a day, each with the method of the till's turn. */
const CUSTOMERS: ((method: string) => Promise<void>)[] = [
  async (method) => {
    const customer = await serve()
    const payment = await customer.ask(method)
    // Nobody has paid yet, so the first poll must leave the sale uncommitted.
    expect(await customer.finish(payment)).toBe('pending')
    await pay(payment.reference)
    expect(await customer.finish(payment)).toBe('sold')
  },
  // Pays after the till has given up and taken cash.
  async (method) => {
    const customer = await serve()
    const payment = await customer.ask(method)
    await customer.giveUp(payment)
    // The cash completes the sale, so money that still arrives by the link or prompt has to end up
    // unclaimed.
    await customer.payCash()
    await pay(payment.reference)
  },
  // Pays the first link, which was cancelled, and then the second as well.
  async (method) => {
    const customer = await serve()
    const first = await customer.ask(method)
    await customer.giveUp(first)
    // A new phone makes the second prompt a request to someone else, not a repeat of the first.
    const second = await customer.ask(method, PRICE, newPhone())
    await pay(first.reference)
    // Stripe's second payment is settled without handing over the backend's fetch, so the till has
    // to learn of it by asking.
    if (method !== 'stripe') await pay(second.reference)
    else await providers.settle(second.reference, 'paid')
    expect(await customer.finish(second)).toBe('sold')
  },
  // The browser was closed while the customer paid.
  async (method) => pay((await (await serve()).ask(method)).reference),
  // Two waits of the same amount at the store's number, and a third customer who pays for no sale.
  async () => {
    const [one, other] = [await serve(), await serve()]
    await one.waitForNumber()
    await other.waitForNumber()
    // The stranger pays the same amount before the two who are waiting, so amount and order of
    // arrival would both mislead; only the sender tells whose money it is.
    await payNumber(newPhone())
    await payNumber(other.phone)
    await payNumber(one.phone)
    expect([await one.findByPhone(), await other.findByPhone()]).toEqual(['sold', 'sold'])
  },
  // Too little, and then the rest; and a customer who pays twice.
  async () => {
    const customer = await serve()
    await customer.waitForNumber()
    await payNumber(customer.phone, 1500)
    expect(await customer.findByPhone()).toBe(1500)
    await customer.giveUp()
    // The 1500 stays with the checkout after the wait is given up, so the new wait is for the
    // remaining 80.
    await customer.waitForNumber(80)
    await payNumber(customer.phone, 80)
    expect(await customer.findByPhone()).toBe('sold')
    // The sale is already complete, so this second 1580 must stay without one.
    await payNumber(customer.phone)
  },
  async () => {
    const customer = await serve()
    const first = await customer.ask('paystack')
    const payment = providers.payments.get(first.reference)
    if (payment) payment.amount = 100_000
    await pay(first.reference)
    expect(await customer.finish(first)).toBe('short')
    const rest = await customer.ask('paystack', PRICE - 1000)
    await pay(rest.reference)
    expect(await customer.finish(rest)).toBe('sold')
  },
  // M-Pesa sends the prompt, but its answer is lost: pressing again sends no second one.
  async () => {
    const customer = await serve()
    providers.loseNextPushAnswer()
    const first = await customer.ask('mpesa')
    const again = await customer.ask('mpesa')
    // Besides the equal id, the count of prompts inside ask would fail if a second push had gone
    // out.
    expect(again.asked.id).toBe(first.asked.id)
    await pay(first.reference)
    expect(await customer.finish(again)).toBe('sold')
  },
]

test('at closing time every payment of four tills has its sale, or stands as unclaimed', async () => {
  // Five methods times eight scripts make 40 turns. They are wrapped in functions so that none
  // starts before a till takes it.
  const queue = ['stripe', 'paypal', 'paystack', 'own', 'mpesa'].flatMap((method) =>
    CUSTOMERS.map((come) => () => come(method)),
  )
  const sellAll = async () => {
    // Taking a turn off the queue is synchronous, so no two tills serve the same one.
    for (let next = queue.shift(); next; next = queue.shift()) await next()
  }
  await Promise.all(Array.from({ length: 4 }, sellAll))
  // What no webhook has reported is asked for, and then found to have no sale.
  for (const pause of ['20 minutes', '10 minutes']) {
    await moveClock(backend, pause)
    await runJobs(backend)
  }

  // The number is what the payment is known by outside the backend: the receipt for money sent to
  // the store's number, otherwise the reference it was requested under.
  const money = await backend.database.query<{
    id: string
    provider: string
    number: string
    amount: number
    sale_id: string | null
  }>(
    `select id, provider, case when provider = 'mpesa_c2b' then receipt else requested_as end as number, amount::float8, sale_id
     from app.received_payments where store_id = $1`,
    [shop.id],
  )
  // Entries whose id starts with order count only once captured, since approval alone moves no
  // money. Stripe sessions and Paystack payments are held in hundredths, so 158000 becomes 1580.
  const taken = [...providers.payments]
    .filter(([id, { state, isCaptured }]) => state === 'paid' && (isCaptured || !id.startsWith('order')))
    .map(([id, { amount }]): [string, number] => [id, /^(cs|pos-paystack)/.test(id) ? amount / 100 : amount])
  const byOwn = [...ownPayments].filter(([, isPaid]) => isPaid).map(([id]): [string, number] => [id, PRICE])
  expect(Object.fromEntries(money.map(({ number, amount }) => [number, amount]))).toEqual(
    Object.fromEntries([...taken, ...byOwn, ...toNumber]),
  )
  // The objects above fold equal numbers into one key, so only the row count shows a payment that
  // was booked twice.
  expect(money).toHaveLength(taken.length + byOwn.length + toNumber.size)

  // Each sale that wasn't paid in cash has as many payments as it needs, and none more.
  const sales = await backend.database.query<{ id: string; total: number }>(
    `select id, total::float8 from sales where store_id = $1 and payment_method <> 'cash'`,
    [shop.id],
  )
  const unfit = sales.filter(({ id, total }) => {
    const amounts = money.filter(({ sale_id }) => sale_id === id).map(({ amount }) => amount)
    const sum = amounts.reduce((one, other) => one + other, 0)
    // Taking away the smallest payment must leave too little. 1500 and 80 fit, as 1500 alone falls
    // short; 1580 twice doesn't, as one would do. A sale without payments sums to 0 and is unfit
    // too.
    return sum < total || sum - Math.min(...amounts) >= total
  })
  expect(unfit).toEqual([])
  // Payments may point only at the sales read above: one tied to a cash sale would raise this
  // count.
  expect(new Set(money.flatMap(({ sale_id }) => sale_id ?? [])).size).toBe(sales.length)

  const unclaimed = money.filter(({ sale_id }) => sale_id === null).map(({ id }) => id)
  // The scripts make at most 14 payments per method, 70 in all, so a limit of 100 can't cut the
  // list short.
  const listed = await app.backendClient
    .rpc('find_payments', { p_store_id: shop.id, p_limit: 100 })
    .throwOnError()
  const told = await backend.database.query<{ id: string }>(
    `select record_id as id from transactional_notification_logs where store_id = $1 and trigger_key = 'payment_unclaimed'`,
    [shop.id],
  )
  expect(listed.data.map(({ id }) => id).toSorted()).toEqual(unclaimed.toSorted())
  // Comparing sorted lists instead of sets also catches a payment that was announced twice.
  expect(told.map(({ id }) => id).toSorted()).toEqual(unclaimed.toSorted())
})
