/*
 * Runs the operator's services against a test backend and follows sellers, suppliers and agencies
 * from their request to the outcome in tables, storefront and mails. One backend serves the whole
 * file, so rows and mails of earlier tests are still there, and lookups go by store id or a
 * distinctive name. Calls are made as the operator unless wrapped in `as`, which switches to
 * another user for one piece of work. `apply`, `admit` and `pendingReview` build on each other to
 * bring a seller up to the review.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { openAgency } from '../../../backend/testing/agencies.ts'
import { actAs, openTestApp } from '../../../backend/testing/app-client.ts'
import type { TestBackend } from '../../../backend/testing/backend.ts'
import { runJobs } from '../../../backend/testing/jobs.ts'
import { addOperator } from '../../../backend/testing/operators.ts'
import { addEmployee, openShop, sessionToken } from '../../../backend/testing/shops.ts'
import { NEW_FIELD, type TemplateForm, templateFormOf, templateSchema } from '../onboarding/template-form'

/**
 * Imported on call, because static imports would evaluate these modules before `beforeAll` has
 * opened the test app. All exports land in one object, where a later module would replace an equal
 * name of an earlier one.
 */
const loadServices = async () => ({
  ...(await import('./applications-service')),
  ...(await import('./suppliers-service')),
  ...(await import('../conversions/conversions-service')),
  ...(await import('../listing-reviews/listing-reviews-service')),
  ...(await import('../merchants/merchants-service')),
  ...(await import('../moderation/moderation-service')),
  ...(await import('../onboarding/onboarding-service')),
  ...(await import('../seller-fields/seller-fields-service')),
  ...(await import('../statistics/statistics-service')),
})

let backend: TestBackend
let service: Awaited<ReturnType<typeof loadServices>>
/**
 * The operator's session token, to which `as` returns after acting for somebody else.
 */
let operator: string

beforeAll(async () => {
  backend = await openTestApp()
  await sql(`update deployment_config set mode = 'marketplace', branding = '{"currency": "USD"}'`)
  // Comes after the app is open and the deployment has been switched to a marketplace.
  service = await loadServices()
  // The tests cross several areas, so this operator holds four roles. Narrower operators are added
  // where the limit of a role is what is tested.
  operator = (await addOperator(backend, ['merchant_admin', 'agency_admin', 'catalog_admin', 'support_desk']))
    .token
  actAs(backend, operator)
  await (await import('@/foundation/backend/backend-client')).setSuperAdminContext()
})
afterAll(() => backend.close())

/**
 * Goes straight to the database, past the services, to prepare or inspect state. The row type is a
 * convenience: booleans and numbers come back too, as the expectations show.
 */
const sql = (text: string, ...values: unknown[]) =>
  backend.database.query<Record<string, string>>(text, values)
/**
 * The first column of the first row, or an empty string when there is no row or the column is
 * null.
 */
const value = async (text: string, ...values: unknown[]) =>
  Object.values((await sql(text, ...values))[0] ?? {})[0] ?? ''
/**
 * The product names the marketplace view shows for a store, sorted so that they can be compared as
 * a list.
 */
const onSale = async (id: string) =>
  (
    await sql('select product_name from marketplace_products_view where store_id = $1 order by 1', id)
  ).flatMap(Object.values)

/**
 * Jobs are run first, since a mail may still be waiting in one. The subject is searched in all
 * mails so far, so the name must be distinctive.
 */
async function mailsAbout(name: string) {
  await runJobs(backend)
  return backend.mails.filter(({ subject }) => subject.includes(name))
}

/**
 * Switches the session the services use and also hands over a client for the same token, so `work`
 * can call either. The operator is back before the result is returned.
 */
async function as<Result>(
  token: string,
  work: (client: ReturnType<TestBackend['client']>) => PromiseLike<Result>,
) {
  actAs(backend, token)
  const result = await work(backend.client(token))
  actAs(backend, operator)
  return result
}

/**
 * With an id the template of that id is written again, without one a new template is made. The
 * changes are laid over the form's defaults and parsed by the form's schema, so what the schema
 * refuses is never saved.
 */
async function saveTemplate(changes: Partial<TemplateForm>, id: string = randomUUID()) {
  await service.saveOnboardingTemplate(
    id,
    templateSchema.parse({ ...templateFormOf(), name: 'Standard', ...changes }),
  )
  return id
}

/**
 * Writes the application directly, along with a user of its own and a session for that user, so a
 * test can act as the applicant later. The random address keeps applicants apart even when their
 * business names are alike.
 */
async function apply(business_name: string, template?: string) {
  const email = `${randomUUID()}@example.test`
  const user = await value(`insert into users (email, name) values ($1, 'Ann') returning id`, email)
  const id = await value(
    `insert into merchant_applications (business_name, applicant_name, applicant_email, applicant_user_id, template_id)
     values ($1, 'Ann', $2, $3, $4) returning id`,
    ...[business_name, email, user, template ?? null],
  )
  return { id, business_name, token: await sessionToken(backend, user) }
}

/** A seller who was admitted under a listing gate, with a bowl and a knife online. */
async function admit(name: string, gate: Partial<TemplateForm> = {}) {
  // `gate` is spread last, so a test can override the listing requirement as well as the mode or
  // the threshold.
  const application = await apply(name, await saveTemplate({ listing_required: true, ...gate }))
  const { store_id: id } = await service.approveMerchantApplication(application, 'merchant')
  // The variants are made from the rows that `made` returns, because PostgreSQL does not show a
  // statement the rows it has just inserted into `products`. The result is two products, each with
  // one variant at a price of 5.
  await sql(
    `with made as (insert into products (store_id, name, is_online_enabled)
       select $1, unnest('{Bowl,Knife}'::text[]), true returning id, store_id, name)
     insert into product_variants (store_id, product_id, sku, price) select store_id, id, name, 5 from made`,
    id,
  )
  return {
    id,
    token: application.token,
    // Runs as the seller and returns the raw client result, so tests can read `error` as well as
    // `data`.
    submit: () =>
      as(application.token, (client) => client.rpc('submit_merchant_listing', { p_store_id: id })),
    status: () =>
      as(application.token, (client) => client.rpc('merchant_listing_status', { p_store_id: id })),
  }
}

/**
 * Finds the store's entry in the queue shared by all sellers, then loads the review with its
 * items. Throwing here makes a missing review fail with a clear message.
 */
async function pendingReview(storeId: string) {
  const entry = (await service.listPendingListingReviews()).find(
    (entry) => entry.merchant_store_id === storeId,
  )
  const review = entry && (await service.getListingReview(entry.id))
  if (!review) throw new Error('No pending review')
  return review
}

test('approval opens one provisioned store, under a free code, and tells the applicant', async () => {
  // The names begin with the same word, so both stores would want a similar code: the first gets
  // `COPPER`, the second `COP001`.
  const [first, second] = [await apply('Copper Pots'), await apply('Copper Pans')]
  const { store_id } = await service.approveMerchantApplication(first, 'operator')
  // The applicant reads the outcome in their own session, which shows that it is visible to them
  // and not just to the operator.
  const { data: standing } = await as(first.token, (client) => client.rpc('own_merchant_application'))
  expect(standing).toMatchObject({ status: 'approved', store_id })
  await service.approveMerchantApplication(second, 'merchant')
  // Approving the same application again must fail, and the list below confirms that no third
  // store was opened.
  await expect(service.approveMerchantApplication(first, 'merchant')).rejects.toThrow(
    'Application is already "approved".',
  )
  expect(
    await sql(`select store_code, fulfillment_mode, setup_complete, marketplace_status from stores
      where store_name like 'Copper%' order by created_at`),
  ).toEqual([
    {
      store_code: 'COPPER',
      fulfillment_mode: 'operator',
      setup_complete: true,
      marketplace_status: 'active',
    },
    {
      store_code: 'COP001',
      fulfillment_mode: 'merchant',
      setup_complete: true,
      marketplace_status: 'active',
    },
  ])
  expect(await value('select role from user_stores where store_id = $1', store_id)).toBe('owner')
  // The array must match in length too, so exactly one mail is expected, worded for the operator
  // mode that was chosen.
  expect(await mailsAbout('Copper Pots')).toMatchObject([
    { text: expect.stringContaining('We ship your orders') },
  ])
})

test('who applied at the address of an agency becomes its client', async () => {
  const agency = await openAgency(backend)
  const application = await apply('Basket Weavers')
  // Ties the application to the agency directly in the table, in place of applying at the agency's
  // address.
  await sql('update merchant_applications set agency_id = $1 where id = $2', agency.id, application.id)
  const { store_id } = await service.approveMerchantApplication(application, 'merchant')
  expect(await value('select agency_id from agency_clients where store_id = $1', store_id)).toBe(agency.id)
  await mailsAbout('Basket')
  // Looks for one mail with the sender name `Studio` among all that were sent, so other mails do
  // not disturb the check.
  expect(backend.mails).toContainEqual(
    expect.objectContaining({ fromName: 'Studio', subject: expect.stringContaining('Basket Weavers') }),
  )
})

test('an applicant who has not confirmed their address is not approved', async () => {
  const application = await apply('Somebody Else')
  // An account may or may not exist for this user; the upsert leaves an unconfirmed one in both
  // cases.
  await sql(
    `insert into auth.accounts (id) select applicant_user_id from merchant_applications where id = $1
     on conflict (id) do update set confirmed_at = null`,
    application.id,
  )
  await expect(service.approveMerchantApplication(application, 'merchant')).rejects.toThrow(
    'has not confirmed their email address',
  )
})

test('an application without an account is not approved, and a rejection mails its reason', async () => {
  const application = await apply('Ghost Goods')
  await sql('update merchant_applications set applicant_user_id = null where id = $1', application.id)
  await expect(service.approveMerchantApplication(application, 'merchant')).rejects.toThrow(
    'no applicant account',
  )
  await service.rejectMerchantApplication(application.id, 'No tax number')
  // The second attempt is refused, and the next check shows that the first reason was kept.
  await expect(service.rejectMerchantApplication(application.id, 'Again')).rejects.toThrow(
    'already "rejected"',
  )
  // The list must hold exactly one entry, so a test placed before this one may not leave a
  // rejected application behind.
  expect(await service.listMerchantApplications('rejected')).toMatchObject([
    { rejection_reason: 'No tax number' },
  ])
  expect(await mailsAbout('Ghost Goods')).toMatchObject([{ text: expect.stringContaining('No tax number') }])
})

test('whoever reviews an application is warned of a store that was closed, by its owner or its name', async () => {
  const first = await apply('Wobbly Chairs')
  const { store_id } = await service.approveMerchantApplication(first, 'merchant')
  // Compares the name exactly, so the trailing blank in 'wobbly chairs ' matters when looking it
  // up.
  const closedStoresOf = async (name: string) =>
    (await service.listMerchantApplications('pending')).find((one) => one.business_name === name)
      ?.closed_stores
  // Copies the address and the user of the first application under another name, which leaves the
  // owner as the only link to the closed store.
  const again = `insert into merchant_applications (business_name, applicant_name, applicant_email, applicant_user_id)
    select $1, 'Ann', applicant_email, applicant_user_id from merchant_applications where id = $2`
  await sql(again, 'Steady Chairs', first.id)
  // The opposite case: another applicant, whose name differs from the store's only in case and a
  // trailing blank.
  await apply('wobbly chairs ')
  // As long as the store is running, it is no reason for a warning.
  expect(await closedStoresOf('Steady Chairs')).toEqual([])

  await service.suspendMerchant(store_id, 'They break')
  const warning = { store_name: 'Wobbly Chairs', reason: 'They break', is_closed: true }
  expect(await closedStoresOf('Steady Chairs')).toMatchObject([warning])
  expect(await closedStoresOf('wobbly chairs ')).toMatchObject([warning])
  await service.reactivateMerchant(store_id)
  // Reactivation does not remove the warning; it only turns `is_closed` to false.
  expect(await closedStoresOf('Steady Chairs')).toMatchObject([{ ...warning, is_closed: false }])

  // The supplier's address is the same one in capitals, so the match has to ignore case, and it
  // has to work for supplier applications too.
  await sql(
    `insert into b2b_supplier_applications (business_name, applicant_email)
     select 'Chairs Wholesale', upper(applicant_email) from merchant_applications where id = $1`,
    first.id,
  )
  expect((await service.listSupplierApplications('pending'))[0]?.closed_stores).toHaveLength(1)
})

test('only the approved products of a listing reach the storefront', async () => {
  const seller = await admit('Hill Kitchen')
  // Suspending and reactivating must not carry a store past its listing gate. The second
  // reactivation changes nothing, and a single mail is expected for both.
  await service.suspendMerchant(seller.id, 'Checking')
  await service.reactivateMerchant(seller.id)
  await service.reactivateMerchant(seller.id)
  expect(await onSale(seller.id)).toEqual([])
  // The `s` flag lets the pattern run across line breaks, and the settings path is matched in its
  // encoded form.
  expect(await mailsAbout('Hill Kitchen is active again')).toMatchObject([
    { text: expect.stringMatching(/once its products have passed the review.*%2Fsettings%2Fonboarding/s) },
  ])
  // Both products go to the operator. A second submission is refused while the first is open, and
  // nothing is on sale in the meantime.
  expect((await seller.submit()).data).toMatchObject({ item_count: 2, auto_approved: false })
  expect((await seller.submit()).error?.message).toContain('already under review')
  expect(await onSale(seller.id)).toEqual([])

  // The dashboard counts the queue.
  const { pending_listings } = await service.getPlatformOverview()
  // Compared with the length of the queue and not with a fixed number, since other tests may have
  // listings waiting.
  expect(pending_listings).toBe((await service.listPendingListingReviews()).length)

  const { id, items } = await pendingReview(seller.id)
  // Relies on the bowl being listed before the knife. The empty defaults only satisfy the type
  // checker.
  const [bowl = '', knife = ''] = items.map((item) => item.product_id)
  const decide = (...others: { product_id: string; status: 'rejected'; reason?: string }[]) =>
    service.reviewMerchantListing(id, {
      itemDecisions: [{ product_id: bowl, status: 'approved' }, ...others],
    })
  const rejected = { product_id: knife, status: 'rejected' } as const
  // A decision must cover all items, and a rejection needs a reason. The refused attempts leave
  // the review open, so the complete decision after them still goes through.
  await expect(decide()).rejects.toThrow('every product')
  await expect(decide(rejected)).rejects.toThrow('A reason is required')
  expect(await decide({ ...rejected, reason: 'Weapon' })).toMatchObject({
    approved_count: 1,
    rejected_count: 1,
  })
  // A decided review can't be decided again.
  await expect(service.reviewMerchantListing(id, { decisionReason: 'Late' })).rejects.toThrow(
    'no longer available',
  )
  expect(await onSale(seller.id)).toEqual(['Bowl'])
  expect(await mailsAbout('listing of Hill Kitchen')).toMatchObject([
    { text: expect.stringContaining('Knife: Weapon') },
  ])
})

test('a product rejected in a listing that passed goes on sale once it is mended and approved', async () => {
  const seller = await admit('Lake Kitchen')
  // Builds the decisions from the items under review, so it also works for a resubmission: with
  // the knife alone, the verdict on the bowl is not used. A product without a verdict is approved.
  const decide = async (bowl: 'approved' | 'rejected', knife?: 'approved' | 'rejected') => {
    const { id, items } = await pendingReview(seller.id)
    return service.reviewMerchantListing(id, {
      itemDecisions: items.map(({ product_id, name }) => ({
        product_id,
        status: (name === 'Bowl' ? bowl : knife) ?? 'approved',
        reason: 'Blurred picture',
      })),
    })
  }
  await seller.submit()
  await decide('approved', 'rejected')
  expect((await seller.status()).data?.rejected_items).toMatchObject([
    { name: 'Knife', reason: 'Blurred picture', is_under_review: false },
  ])

  // Only the rejected knife goes back to review, hence a count of 1; the bowl has already passed.
  expect((await seller.submit()).data).toMatchObject({ item_count: 1, auto_approved: false })
  expect((await seller.submit()).error?.message).toContain('already under review')
  expect((await seller.status()).data?.rejected_items).toMatchObject([{ is_under_review: true }])
  // The rest goes on selling, whatever is decided.
  expect(await onSale(seller.id)).toEqual(['Bowl'])
  await decide('approved', 'rejected')
  expect(await onSale(seller.id)).toEqual(['Bowl'])
  // The knife is refused twice, and each refusal must send its own mail.
  const refusal = {
    subject: expect.stringContaining('was partly approved'),
    text: expect.stringContaining('Knife: Blurred'),
  }
  expect(await mailsAbout('listing of Lake Kitchen')).toMatchObject([refusal, refusal])
  await seller.submit()
  await decide('approved', 'approved')
  expect(await onSale(seller.id)).toEqual(['Bowl', 'Knife'])
  expect((await seller.status()).data?.rejected_items).toEqual([])
  // With both products approved there is nothing left to submit, so a further submission is an
  // error.
  expect((await seller.submit()).error?.message).toContain('None of the products')
})

// Each seller has two products. A threshold of 2 lets them through and a threshold of 1 does not,
// so a listing may be as large as the threshold and still skip the review.
test.each<[Partial<TemplateForm>, string[]]>([
  [{ listing_mode: 'self_serve' }, ['Bowl', 'Knife']],
  [{ threshold: 2 }, ['Bowl', 'Knife']],
  [{ threshold: 1 }, []],
])('under the gate %j a submission puts %j on sale', async (gate, names) => {
  const seller = await admit('Quick Kitchen', gate)
  await seller.submit()
  expect(await onSale(seller.id)).toEqual(names)
})

test('a new seller takes orders, though the branding was saved with its default currency', async () => {
  const seller = await admit('First Kitchen', { listing_mode: 'self_serve' })
  await seller.submit()
  // Gives each variant a stock of 3, whether or not a tracking row exists already, so that missing
  // stock can't be the cause of a refusal.
  await sql(
    `insert into inventory_tracking (store_id, variant_id, stock)
     select store_id, id, 3 from product_variants where store_id = $1
     on conflict (variant_id) do update set stock = excluded.stock`,
    seller.id,
  )
  // Asks for a pickup quote with one of each variant; a null refusal means the store would take
  // the order.
  expect(
    await sql(
      `select app.quote_store($1, jsonb_agg(jsonb_build_object('variant_id', id, 'quantity', 1)), 'pickup', null, null)
         ->> 'refusal' as refusal from product_variants where store_id = $1`,
      seller.id,
    ),
  ).toEqual([{ refusal: null }])
})

test('only a seller who may manage the settings submits the listing or reads its verdict', async () => {
  const { id } = await admit('Shy Kitchen')
  const rival = await openShop(backend, 'Rival')
  // The rival's shop is spread and its id replaced, so the cashier is employed at Shy Kitchen
  // itself. This tests a member with too few rights next to the owner of another store.
  const cashier = await addEmployee(backend, { ...rival, id }, 'cashier')
  for (const name of ['submit_merchant_listing', 'merchant_listing_status'] as const) {
    for (const token of [rival.token, cashier]) {
      // PostgreSQL's code for insufficient privilege, so the call is refused for lack of rights
      // and not for some other error.
      expect((await as(token, (client) => client.rpc(name, { p_store_id: id }))).error?.code).toBe('42501')
    }
  }
})

test('a seller cannot pass the gate, or choose the payout account, by writing the store', async () => {
  const seller = await admit('Sly Kitchen')
  // Each column is written by itself; in one update, a single refused column would hide that
  // another was writable.
  for (const change of [
    { marketplace_status: 'active' },
    { listing_status: 'approved' },
    { fulfillment_mode: 'operator' },
    { stripe_connect_account_id: 'acct_1' },
  ] as const) {
    const { error } = await as(seller.token, (client) =>
      client.from('stores').update(change).eq('id', seller.id),
    )
    expect(error?.code).toBe('42501')
  }
})

test('a rejected listing is resubmitted to the operator, even when it has shrunk below the threshold', async () => {
  const seller = await admit('Vale Kitchen', { threshold: 1 })
  await seller.submit()
  // No item decisions are given, so the reason applies to the listing as a whole, and both
  // products then count as rejected.
  await service.reviewMerchantListing((await pendingReview(seller.id)).id, { decisionReason: 'No pictures' })
  expect((await seller.status()).data).toMatchObject({
    marketplace_status: 'pending_approval',
    rejected_items: [{ name: 'Bowl', reason: 'No pictures' }, { name: 'Knife' }],
  })
  // One product is left, which a threshold of 1 would let through on a first submission. After a
  // rejection it must go to the operator all the same.
  await sql(`update products set deleted_at = now() where store_id = $1 and name = 'Bowl'`, seller.id)
  expect((await seller.status()).data).toMatchObject({ rejected_items: [{ name: 'Knife' }] })
  await seller.submit()
  // The item keeps its rejected status while it waits for the new decision.
  expect((await pendingReview(seller.id)).items).toMatchObject([
    { name: 'Knife', status: 'rejected', price: 5 },
  ])
  expect(await onSale(seller.id)).toEqual([])
})

test('a template is saved whole or not at all, and one is the default', async () => {
  const first = await saveTemplate({ is_default: true, scopeAll: true })
  // Saving a second default takes the mark from the first, as the next check expects exactly one.
  const second = await saveTemplate({
    is_default: true,
    fields: [{ ...NEW_FIELD, key: 'pin', label: 'PIN' }],
  })
  const defaults = async () =>
    (await service.listOnboardingTemplates()).filter((template) => template.is_default)
  expect(await defaults()).toMatchObject([{ id: second, fields: [{ key: 'pin' }] }])
  // The category does not exist, so the save fails. The name and scope checked at the end are
  // still the first ones, which shows that no part of it was stored.
  await expect(saveTemplate({ name: 'Broken', scopeCategoryIds: [randomUUID()] }, first)).rejects.toThrow()
  await service.setDefaultOnboardingTemplate(first)
  expect(await defaults()).toMatchObject([{ id: first, name: 'Standard', scopes: [{ scope: 'all' }] }])
})

test('replacing a template lets none of its pending applicants past the review', async () => {
  const replaced = await saveTemplate({ listing_required: true })
  const application = await apply('Late Loom', replaced)
  // Gives the application questions of its own, as if the applicant had answered the template
  // before it was replaced.
  await sql(
    `update merchant_applications set template_snapshot = '[{"key": "pin"}]' where id = $1`,
    application.id,
  )
  await saveTemplate({ listing_required: true, is_default: true })
  // Deleted while the application is pending and points to it; the store must still open as
  // `pending_approval` and not as active.
  await service.deleteOnboardingTemplate(replaced)
  const admitted = await service.approveMerchantApplication(application, 'merchant')
  expect(admitted).toMatchObject({ marketplace_status: 'pending_approval' })
})

test('a store asks for wholesale; approval switches it and tells it, once', async () => {
  const shop = await openShop(backend, 'Bulk Barn')
  await as(shop.token, (client) =>
    client.rpc('b2b_request_conversion', { p_store_id: shop.id, p_vendor_type: 'distributor' }),
  )
  // One sale of 1250 and one paid online order of 750 make the 2 orders and the revenue of 2000
  // expected in the queue.
  await sql(`insert into sales (store_id, total, payment_method) values ($1, 1250, 'cash')`, shop.id)
  await sql(
    `insert into online_orders (store_id, order_number, total_amount, payment_status) values ($1, 'B-1', 750, 'paid')`,
    shop.id,
  )
  const [entry] = await service.listB2bConversionQueue('pending')
  if (!entry) throw new Error('No request')
  expect(entry).toMatchObject({ paid_orders: 2, gross_revenue: 2000 })
  // Changes the request behind the service's back, to try an approval without a vendor type and
  // then put the type back.
  const retype = (type: string | null) =>
    sql('update agency_b2b_conversion_requests set vendor_type = $2 where id = $1', entry.request_id, type)
  await retype(null)
  await expect(service.reviewB2bConversion(entry, 'approved', '')).rejects.toThrow('vendor_type_required')
  await retype('distributor')
  await service.requestConversionClarification(entry, 'Who buys?')
  // The response was lost, and the button pressed again.
  await service.requestConversionClarification(entry, 'Who buys?')
  await service.reviewB2bConversion(entry, 'approved', 'Welcome')
  await expect(service.reviewB2bConversion(entry, 'rejected', '')).rejects.toThrow('no longer pending')
  expect(await sql('select b2b_enabled, vendor_type from stores where id = $1', shop.id)).toEqual([
    { b2b_enabled: true, vendor_type: 'distributor' },
  ])
  // The question was sent twice but may be mailed only once, so two mails are left. They are
  // sorted because their order does not matter here.
  expect(
    (await mailsAbout('Bulk Barn')).map(({ text }) => /Who buys\?|Welcome/.exec(text ?? '')?.[0]).sort(),
  ).toEqual(['Welcome', 'Who buys?'])
})

test('the decision on an agency’s request becomes its notice, and the client is not mailed', async () => {
  const shop = await openShop(backend, 'Client Crates')
  // One statement creates the agency, hands it the store and files the request. PostgreSQL runs
  // the update in `adopted` although nothing reads from it.
  await sql(
    `with agency as (insert into agencies (name, slug) values ('North', 'north') returning id),
       adopted as (update stores set agency_id = (select id from agency) where id = $1)
     insert into agency_b2b_conversion_requests (store_id, agency_id, vendor_type) select $1, id, 'supplier' from agency`,
    shop.id,
  )
  const [entry] = await service.listB2bConversionQueue('pending')
  if (!entry) throw new Error('No request')
  await service.reviewB2bConversion(entry, 'rejected', 'Too new')
  expect(
    await value('select body from agency_applicant_notices where subject_id = $1', entry.request_id),
  ).toContain('Too new')
  // The select names no columns and serves only to find the row; an empty result means that
  // wholesale was not switched on.
  expect(await sql('select from stores where id = $1 and b2b_enabled', shop.id)).toEqual([])
  const subjects = (await mailsAbout('Client Crates')).map(({ subject }) => subject)
  // The one mail is about the store's move to the agency, so the decision itself sent none to the
  // client.
  expect(subjects).toEqual(['North now looks after Client Crates'])
})

test('a forwarded supplier application goes back to its agency, or is approved with an invitation', async () => {
  // Uses the one name for the agency, its slug, the business and the address, and returns the id
  // of an application that awaits the operator.
  const forward = (name: string) =>
    value(
      `with agency as (insert into agencies (name, slug) values ($1, $1) returning id)
       insert into b2b_supplier_applications (agency_id, business_name, applicant_email, status)
       select id, $1, $1 || '@example.test', 'pending_platform' from agency returning id`,
      name,
    )
  const [mill, forge] = [await forward('mill'), await forward('forge')]
  await service.requestSupplierClarification(mill, 'Tax certificate')
  expect(await value('select body from agency_applicant_notices where subject_id = $1', mill)).toContain(
    'Tax certificate',
  )
  // After the question the application is back with its agency, so the operator can no longer
  // approve it.
  await expect(service.approveSupplierApplication(mill)).rejects.toThrow('settled already')
  await service.approveSupplierApplication(forge)
  expect(await service.listSupplierApplications('agency_review')).toMatchObject([{ id: mill }])
  expect(await service.listSupplierInvites('pending')).toMatchObject([
    { applicant_email: 'forge@example.test' },
  ])
})

test('a seller field reaches every seller, later ones too, and spares a field of their own', async () => {
  const own = await openShop(backend, 'Own')
  const key = { entity_type: 'products', field_name: 'lead_time' } as const
  // This store has a field of the same name in its own scope, which neither providing nor
  // withdrawing the seller field may touch.
  await sql(
    `insert into custom_field_definitions (store_id, entity_type, field_name, field_label, field_type, owner_scope)
     values ($1, 'products', 'lead_time', 'Mine', 'text', 'store')`,
    own.id,
  )
  const count = await service.provisionSellerField({
    ...key,
    field_label: 'Lead time',
    field_type: 'text',
    field_options: [],
    help_text: null,
    is_required: false,
    is_public: false,
  })
  // Opened after the field was provided, yet it must have it too, hence `count + 1` in the next
  // check.
  const later = await openShop(backend, 'Later')
  expect(await service.listSellerFields()).toMatchObject([{ field_label: 'Lead time', sellers: count + 1 }])
  // Stores a value in both shops, so the withdrawal has one to remove and one to spare.
  await sql(
    `insert into custom_field_values (store_id, entity_type, entity_id, field_name, value)
     select unnest($1::uuid[]), 'products', gen_random_uuid(), 'lead_time', '3'`,
    [own.id, later.id],
  )
  await service.withdrawSellerField(key)
  const trail = await sql(
    `select action from super_admin_audit where target_id = 'lead_time' order by created_at`,
  )
  expect(trail).toEqual([{ action: 'CREATE_SELLER_FIELD' }, { action: 'DELETE_SELLER_FIELD' }])
  // `union all` keeps equal rows, so the shop's definition and its value count as two; a plain
  // `union` would merge them.
  const left = await sql(
    'select store_id from custom_field_definitions union all select store_id from custom_field_values',
  )
  expect(left).toEqual([{ store_id: own.id }, { store_id: own.id }])
})

test('moderation pages through threads of the same moment once, and reads only active sellers', async () => {
  const shop = await openShop(backend, 'Chatty')
  // All 60 threads come from one insert, so time alone can't order them and the paging needs
  // something more to tell them apart.
  await sql('insert into ecommerce_message_threads (store_id) select $1 from generate_series(1, 60)', shop.id)
  const filters = { status: 'open', priority: '', unread: false }
  let page = await service.listModerationThreads(filters)
  const ids = page.threads.map(({ id }) => id)
  while (page.next) {
    page = await service.listModerationThreads(filters, page.next)
    ids.push(...page.threads.map(({ id }) => id))
  }
  // A total of 60 shows that no thread was skipped between pages, and 60 distinct ids that none
  // came twice.
  expect([ids.length, new Set(ids).size]).toEqual([60, 60])

  const [thread = ''] = ids
  // One message for the customer and one internal note; the support desk is expected to read only
  // the first.
  await sql(
    `insert into ecommerce_messages (store_id, thread_id, sender_type, message_content, is_internal_note)
     values ($1, $2, 'store', 'Hello', false), ($1, $2, 'store', 'For staff', true)`,
    ...[shop.id, thread],
  )
  const desk = await addOperator(backend, ['support_desk'])
  expect(await as(desk.token, () => service.listModerationMessages(thread))).toMatchObject([
    { message_content: 'Hello' },
  ])
  // An operator without a fitting role gets an empty list, not an error.
  const analyst = await addOperator(backend, ['observability'])
  expect(await as(analyst.token, () => service.listModerationMessages(thread))).toEqual([])
  // All open threads belong to this shop, so none is left once it is suspended.
  await service.suspendMerchant(shop.id, 'Spam')
  expect((await service.listModerationThreads(filters)).threads).toEqual([])
})
